import type { Bounds, Shell, ShellWindow, Size } from '../../platform/shell.ts'
import { centredIn } from '../../platform/work-areas.ts'

export const FULL_SIZE: Size = { width: 1320, height: 860 }
export const FULL_MIN: Size = { width: 880, height: 600 }
/** The window while its user is led through the first steps. */
export const ONBOARDING_SIZE: Size = { width: 600, height: 680 }

const ONBOARDING_RESIZE_MS = 320
const FRAME_MS = 16
/** The last frame must have been drawn before the window's limits change. */
const SETTLED_MS = ONBOARDING_RESIZE_MS + 2 * FRAME_MS

function animateBounds(window: ShellWindow, target: Bounds, durationMs: number): void {
  const start = window.bounds()
  const startedAt = Date.now()
  const drawFrame = () => {
    if (window.isDestroyed()) return
    const progress = Math.min(1, (Date.now() - startedAt) / durationMs)
    const eased = 1 - (1 - progress) ** 3
    const between = (side: keyof Bounds) => Math.round(start[side] + (target[side] - start[side]) * eased)
    window.setBounds({ x: between('x'), y: between('y'), width: between('width'), height: between('height') })
    if (progress < 1) setTimeout(drawFrame, FRAME_MS)
  }
  drawFrame()
}

const onceSettled = (window: ShellWindow, change: () => void) => {
  setTimeout(() => {
    if (!window.isDestroyed()) change()
  }, SETTLED_MS)
}

export function growToWorkingArea(shell: Shell, window: ShellWindow): void {
  const current = window.bounds()
  const target = shell.displays.workAreaFor(current)
  window.setResizable(true)
  if (window.hasOuterTitleBar) {
    if (window.isMaximized()) return
    // The title bar lies above these bounds, and would be off the screen if they were as large as the work area. The
    // window is maximised below, and returns to this size when it is restored.
    const size = { width: Math.min(FULL_SIZE.width, target.width), height: Math.min(FULL_SIZE.height, target.height) }
    window.setMinimumSize(FULL_MIN)
    window.setBounds(centredIn(target, size))
    window.maximize()
    return
  }
  if (Math.abs(target.width - current.width) <= 24 && Math.abs(target.height - current.height) <= 24) {
    window.setMinimumSize(FULL_MIN)
    window.setBounds(target)
    return
  }
  animateBounds(window, target, ONBOARDING_RESIZE_MS)
  onceSettled(window, () => window.setMinimumSize(FULL_MIN))
}

export function shrinkToOnboarding(window: ShellWindow): void {
  if (window.isFullScreen()) window.setFullScreen(false)
  if (window.isMaximized()) window.unmaximize()
  const { x, y, width, height } = window.bounds()
  window.setResizable(true)
  window.setMinimumSize(ONBOARDING_SIZE)
  const centred = {
    x: Math.round(x + (width - ONBOARDING_SIZE.width) / 2),
    y: Math.round(y + (height - ONBOARDING_SIZE.height) / 2),
  }
  animateBounds(window, { ...centred, ...ONBOARDING_SIZE }, ONBOARDING_RESIZE_MS)
  onceSettled(window, () => window.setResizable(false))
}

/** With some room for what systems add to a window's size. */
export function isOnboardingWindowSize(window: ShellWindow): boolean {
  const { width, height } = window.bounds()
  return width <= ONBOARDING_SIZE.width + 48 && height <= ONBOARDING_SIZE.height + 48
}
