/** After this long without a move the user no longer looks. */
const IDLE_MS = 2000
/** A resting hand moves the pointer by less. */
const MOVE_PX = 2

/**
 * Holds a choice's countdown while the pointer moves over the candidates, and as long as one of them is shown large.
 * `tell` is called on every change.
 */
export function createPickHold(tell: (held: boolean) => void) {
  let held = false
  let isZoomed = false
  let last: { x: number; y: number } | undefined
  let idle: ReturnType<typeof setTimeout> | undefined

  function hold(next: boolean) {
    if (held === next) return
    held = next
    tell(next)
  }
  const rest = () => isZoomed || hold(false)
  const end = () => clearTimeout(idle)

  return {
    end,
    move(x: number, y: number) {
      const before = last
      last = { x, y }
      if (!before || (Math.abs(x - before.x) < MOVE_PX && Math.abs(y - before.y) < MOVE_PX)) return
      hold(true)
      end()
      idle = setTimeout(rest, IDLE_MS)
    },
    leave() {
      last = undefined
      end()
      rest()
    },
    zoom(open: boolean) {
      isZoomed = open
      hold(open)
    },
  }
}
