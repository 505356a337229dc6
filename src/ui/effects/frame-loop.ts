/** An animation-frame loop that skips frames which come sooner than `intervalMs` after the last one drawn. */
export function createFrameLoop(intervalMs: number, draw: (nowMs: number) => void) {
  let request: number | undefined
  let drawnAt = 0

  function frame(nowMs: number) {
    request = requestAnimationFrame(frame)
    if (nowMs - drawnAt < intervalMs) return
    drawnAt = nowMs
    draw(nowMs)
  }

  return {
    start() {
      if (request !== undefined) return
      drawnAt = 0
      request = requestAnimationFrame(frame)
    },
    stop() {
      if (request !== undefined) cancelAnimationFrame(request)
      request = undefined
    },
  }
}
