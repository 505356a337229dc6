import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Bounds, Shell, ShellWindow, ShellWindowEvents, Size } from '../../platform/shell.ts'
import { isBounds } from '../../platform/work-areas.ts'
import { isRecord } from '../../shared/outside-data.ts'
import { replaceFileSync } from '../stores/small-files.ts'

export interface WindowState {
  /** While the window is maximised or full screen, the bounds it returns to. */
  bounds: Bounds
  maximized: boolean
  fullScreen: boolean
}

const SAVE_DELAY_MS = 400
const MIN_VISIBLE_PX = 100

const stateFile = (shell: Shell) => join(shell.app.folder('userData'), 'window-state.json')

/** How the user left the window; undefined when that cannot be read or lies on no display any more. */
export function loadWindowState(shell: Shell, minimum: Size): WindowState | undefined {
  const path = stateFile(shell)
  if (!existsSync(path)) return undefined
  let saved: unknown
  try {
    saved = JSON.parse(readFileSync(path, 'utf8'))
  } catch (error) {
    console.warn('[window] saved bounds could not be read, using default', error)
  }
  if (!isRecord(saved) || !isBounds(saved.bounds)) return undefined
  const { bounds } = saved
  if (bounds.width < minimum.width || bounds.height < minimum.height) return undefined
  if (!shell.displays.workAreas().some((area) => isVisibleOn(area, bounds))) {
    console.info('[window] saved bounds not on any display, using default', bounds)
    return undefined
  }
  return { bounds, maximized: Boolean(saved.maximized), fullScreen: Boolean(saved.fullScreen) }
}

function isVisibleOn(area: Bounds, bounds: Bounds): boolean {
  const width = Math.min(area.x + area.width, bounds.x + bounds.width) - Math.max(area.x, bounds.x)
  const height = Math.min(area.y + area.height, bounds.y + bounds.height) - Math.max(area.y, bounds.y)
  return width >= MIN_VISIBLE_PX && height >= MIN_VISIBLE_PX
}

const CHANGES: (keyof ShellWindowEvents)[] = [
  'move',
  'resize',
  'maximize',
  'unmaximize',
  'enter-full-screen',
  'leave-full-screen',
]

/** Keeps the saved state up to date while `isTracking` holds. */
export function trackWindowState(shell: Shell, window: ShellWindow, isTracking: () => boolean): void {
  let timer: NodeJS.Timeout | undefined

  const save = () => {
    if (window.isDestroyed() || !isTracking()) return
    const [maximized, fullScreen] = [window.isMaximized(), window.isFullScreen()]
    const bounds = maximized || fullScreen ? window.normalBounds() : window.bounds()
    const state: WindowState = { bounds, maximized, fullScreen }
    try {
      replaceFileSync(stateFile(shell), JSON.stringify(state))
    } catch {
      // The next move tries again.
    }
  }

  for (const change of CHANGES) {
    window.on(change, () => {
      clearTimeout(timer)
      timer = setTimeout(save, SAVE_DELAY_MS)
    })
  }
  window.on('close', () => {
    clearTimeout(timer)
    save()
  })
}
