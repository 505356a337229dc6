import type { Shell } from '../../platform/shell.ts'
import { type TeardownStep, tearDown } from '../teardown.ts'
import type { MainWindow } from './main-window.ts'

export interface QuitOptions {
  shell: Shell
  mainWindow: MainWindow
  hasActiveRuns(): boolean
  /** The last attempt to save the chats has failed. */
  hasUnsavedChats?(): boolean
  /** Tries to save them once more. */
  saveChats?(): unknown
  steps: readonly TeardownStep[]
}

const STILL_WORKING = { message: 'Orvane is still working.', detail: 'Quitting now stops the current run.' }
const NOT_SAVED = {
  message: 'Your latest messages are not saved.',
  detail: 'The disk may be full or read-only. Quitting now loses them and stops any run.',
}

/** For chats that could not be saved in the last steps, when the windows are gone. */
const NOT_SAVED_AT_END = {
  message: NOT_SAVED.message,
  detail: 'The disk may be full or read-only, or another program has the file open. Quitting now loses them.',
  buttons: ['Try again', 'Quit'],
  defaultId: 0,
  cancelId: 1,
}

/** Asks before a run or a chat is lost, and ends the application only when everything is on disk. */
export function guardQuit(options: QuitOptions) {
  const { shell, mainWindow, hasActiveRuns, hasUnsavedChats = () => false, saveChats = () => {}, steps } = options
  const { app } = shell
  let state: 'running' | 'closing-windows' | 'tearing-down' | 'done' = 'running'
  let quitConfirmed = false
  let quitPromptOpen = false
  /** Aborted once the user knows that the latest messages are lost, or nobody waits for his answer. */
  const lossAccepted = new AbortController()

  async function askWhetherToQuit() {
    quitPromptOpen = true
    const isUnsaved = hasUnsavedChats()
    const choice = await shell
      .messageBox(
        {
          ...(isUnsaved ? NOT_SAVED : STILL_WORKING),
          buttons: ['Quit', 'Cancel'],
          defaultId: 1,
          cancelId: 1,
        },
        mainWindow.current(),
      )
      .catch(() => 0)
    quitPromptOpen = false
    if (choice === 0) {
      quitConfirmed = true
      if (isUnsaved) lossAccepted.abort()
      app.quit()
    } else {
      // Closing the last window may have been what asked to quit.
      mainWindow.openIfNone({ isBack: true })
    }
  }

  /** The disk may have refused the chats for the first time just now. */
  async function saveOrAsk() {
    const { signal } = lossAccepted
    const isAccepted = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()))
    while (hasUnsavedChats() && !signal.aborted) {
      const choice = await Promise.race([shell.messageBox(NOT_SAVED_AT_END), isAccepted])
      if (choice !== 0) return
      await saveChats()
    }
  }

  app.on('before-quit', (step) => {
    if (state !== 'running') return
    if (quitConfirmed || !(hasActiveRuns() || hasUnsavedChats())) {
      state = 'closing-windows'
      return
    }
    step.hold()
    if (!quitPromptOpen) void askWhetherToQuit()
  })

  // Held until the last step is done: an impatient second quit must not cut the stores off.
  app.on('will-quit', (step) => {
    if (state === 'done') return
    step.hold()
    if (state === 'tearing-down') return
    state = 'tearing-down'
    void tearDown([...steps, { name: 'unsaved chats', run: saveOrAsk }]).then(() => {
      state = 'done'
      app.quit()
    })
  })

  app.on('window-all-closed', () => {
    // Only a Dock icon can bring the window back.
    if (!app.dock) app.quit()
  })

  // Neither the system's shutdown nor an update waits for an answer.
  const confirm = () => {
    quitConfirmed = true
    lossAccepted.abort()
  }
  for (const subscribe of [() => shell.power.onShutdown(confirm), () => app.on('quit-for-update', confirm)]) {
    try {
      subscribe()
    } catch (error) {
      console.warn('[quit] not told of a shutdown or an update:', error)
    }
  }

  return { isQuitting: () => state !== 'running' }
}
