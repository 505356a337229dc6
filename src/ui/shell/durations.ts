/** How long work took, as in "Worked for 1m 5s". */
export function formatWorkedDuration(ms: number): string {
  const total = Math.max(1, Math.round(ms / 1000))
  const parts = { h: Math.floor(total / 3600), m: Math.floor(total / 60) % 60, s: total % 60 }
  return Object.entries(parts)
    .filter(([, count]) => count > 0)
    .map(([unit, count]) => `${count}${unit}`)
    .join(' ')
}
