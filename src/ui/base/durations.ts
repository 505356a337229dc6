/** How long work took, as in "Worked for 1m 5s". */
export function formatWorkedDuration(ms: number): string {
  const total = Math.max(1, Math.round(ms / 1000))
  const parts = { h: Math.floor(total / 3600), m: Math.floor(total / 60) % 60, s: total % 60 }
  return Object.entries(parts)
    .filter(([, count]) => count > 0)
    .map(([unit, count]) => `${count}${unit}`)
    .join(' ')
}

/** How long a subagent works, as in "1m 05s": it ticks, so it keeps its width. */
export function formatDuration(ms: number): string {
  const total = Math.floor(ms / 1000)
  const twoDigits = (count: number) => String(count % 60).padStart(2, '0')
  const minutes = Math.floor(total / 60)
  if (minutes === 0) return `${total}s`
  return minutes < 60 ? `${minutes}m ${twoDigits(total)}s` : `${Math.floor(minutes / 60)}h ${twoDigits(minutes)}m`
}
