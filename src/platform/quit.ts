import type { createEvents } from './events.ts'
import type { ShellAppEvents } from './shell.ts'

/**
 * The application's end, step by step: "before-quit", the windows closed, "will-quit", the end. Either step may hold
 * it back; while it is under way, further requests change nothing.
 */
export function createQuit(
  { emit }: Pick<ReturnType<typeof createEvents<ShellAppEvents>>, 'emit'>,
  desktop: { closeWindows(done: () => void): void; end(): void },
) {
  let isQuitting = false

  function isHeld(step: 'before-quit' | 'will-quit'): boolean {
    let held = false
    emit(step, {
      hold() {
        held = true
      },
    })
    return held
  }

  return {
    isQuitting: () => isQuitting,
    quit() {
      if (isQuitting) return
      isQuitting = true
      if (isHeld('before-quit')) {
        isQuitting = false
        return
      }
      desktop.closeWindows(() => {
        isQuitting = false
        if (!isHeld('will-quit')) desktop.end()
      })
    },
  }
}
