import type { Shell, WebPage } from '../../platform/shell.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import { type Push, safeSend } from '../channels.ts'

const POLL_INTERVAL_MS = 4000
const WAKE_PAUSE_MS = 4000
/** A run waits this long for a Studio that went away. */
const DISCONNECT_ABORT_AFTER_MS = 180_000

/** Ticks between two polls: 1 during a run or with the focus, 3 while the window is visible, 8 while it is hidden. */
function pollEvery(windows: { focused: boolean; visible: boolean; minimized: boolean }[], hasRuns: boolean) {
  const open = windows.filter(({ minimized }) => !minimized)
  if (hasRuns || open.some(({ focused }) => focused)) return 1
  return open.some(({ visible }) => visible) ? 3 : 8
}

export interface StudioWatchOptions {
  shell: Pick<Shell, 'windows' | 'power'>
  link: { refresh(): Promise<AgentSnapshot>; recoverAfterWake(): Promise<AgentSnapshot> }
  hasRuns(): boolean
  /** Stops the runs that cannot do without Studio. */
  stopRuns(): void
  onSnapshot?(snapshot: AgentSnapshot | undefined): void
  push?: Push
  now?: () => number
}

/** Polls Studio, pushes changed snapshots to the page, and stops the runs when Studio stays away. */
export function createStudioWatch(options: StudioWatchOptions) {
  const { shell, link, hasRuns, stopRuns, onSnapshot = () => {}, push = safeSend, now = Date.now } = options
  let page: WebPage | undefined
  /** What the page was sent last. */
  let lastSnapshotJson: string | undefined
  let disconnectedSince: number | undefined
  let isPolling = false
  let pollTick = 0
  let stop: (() => void) | undefined

  function note(snapshot: AgentSnapshot | undefined) {
    if (snapshot?.connected) disconnectedSince = undefined
    else disconnectedSince ??= now()
    if (disconnectedSince !== undefined && now() - disconnectedSince >= DISCONNECT_ABORT_AFTER_MS) stopRuns()
    onSnapshot(snapshot)
  }

  function show(snapshot: AgentSnapshot) {
    const text = JSON.stringify(snapshot)
    if (text !== lastSnapshotJson && push(page, 'agent:snapshot', snapshot)) lastSnapshotJson = text
  }

  const shouldPollThisTick = () => {
    const windows = shell.windows.all().map((window) => ({
      focused: window.isFocused(),
      visible: window.isVisible(),
      minimized: window.isMinimized(),
    }))
    return pollTick % pollEvery(windows, hasRuns()) === 0
  }

  async function poll() {
    if (isPolling || !page || page.isDestroyed()) return
    pollTick += 1
    if (!shouldPollThisTick()) return
    isPolling = true
    await look()
    isPolling = false
  }

  async function look() {
    try {
      const snapshot = await link.refresh()
      note(snapshot)
      show(snapshot)
    } catch (cause) {
      console.warn('[agent] Studio not polled', cause)
      note(undefined)
    }
  }

  async function wake() {
    try {
      show(await link.recoverAfterWake())
    } catch (cause) {
      console.warn('[agent] Studio not looked for after the sleep', cause)
    }
  }

  return {
    /** The page that hears about Studio from now on. */
    setPage(next: WebPage) {
      page = next
      // A reloaded page is the same object, and has its snapshot from the connect.
      lastSnapshotJson = undefined
    },
    page: () => page,
    note,
    show,
    /** Tells the page at once what has changed in Studio. */
    look,

    startPolling() {
      if (stop) return
      const pollTimer = setInterval(poll, POLL_INTERVAL_MS)
      let waking: NodeJS.Timeout | undefined
      const unsubscribe = shell.power.onResume(() => {
        clearTimeout(waking)
        waking = setTimeout(wake, WAKE_PAUSE_MS)
      })
      stop = () => {
        clearInterval(pollTimer)
        clearTimeout(waking)
        unsubscribe()
      }
    },
    stop() {
      stop?.()
      page = undefined
    },
  }
}

export type StudioWatch = ReturnType<typeof createStudioWatch>
