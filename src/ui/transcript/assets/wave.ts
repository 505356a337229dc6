const WAVE_BARS = 30
/** Park and Miller's generator: the same bars for the same sound, whenever it is drawn. */
const MULTIPLIER = 48271
const MODULUS = 2 ** 31 - 1

/** The heights of a sound's bars in percent, highest in the middle. The sound's id gives them their own pattern. */
export function waveHeights(assetId: number): number[] {
  let value = assetId % MODULUS || 1
  return Array.from({ length: WAVE_BARS }, (_, i) => {
    value = (value * MULTIPLIER) % MODULUS
    const random = (value % 1000) / 1000
    const envelope = 0.55 + 0.45 * Math.sin((Math.PI * (i + 0.5)) / WAVE_BARS)
    return Math.round((0.28 + 0.72 * random) * envelope * 100)
  })
}

/** A place in a sound, as in "1:05". */
export function formatClock(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
