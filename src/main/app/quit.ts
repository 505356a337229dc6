import type { Shell } from '../../platform/shell.ts'
import { type TeardownStep, tearDown } from '../teardown.ts'
import type { MainWindow } from './main-window.ts'

export interface QuitOptions {
  shell: Shell
  mainWindow: MainWindow
  hasActiveRuns(): boolean
  hasUnsavedChats?(): boolean
  steps: readonly TeardownStep[]
}

const STILL_WORKING = { message: 'Orvane is still working.', detail: 'Quitting now stops the current run.' }
const NOT_SAVED = {
  message: 'Your latest messages are not saved.',
  detail: 'The disk may be full or read-only. Quitting now loses them and stops any run.',
}

/** Asks before a run or a chat is lost, and ends the application only when everything is on disk. */
export function guardQuit({ shell, mainWindow, hasActiveRuns, hasUnsavedChats = () => false, steps }: QuitOptions) {
  const { app } = shell
  let state: 'running' | 'closing-windows' | 'tearing-down' | 'done' = 'running'
  let quitConfirmed = false
  let quitPromptOpen = false

  const confirm = () => {
    quitConfirmed = true
  }

  async function askWhetherToQuit() {
    quitPromptOpen = true
    const choice = await shell
      .messageBox(
        {
          ...(hasUnsavedChats() ? NOT_SAVED : STILL_WORKING),
          buttons: ['Quit', 'Cancel'],
          defaultId: 1,
          cancelId: 1,
        },
        mainWindow.current(),
      )
      .catch(() => 0)
    quitPromptOpen = false
    if (choice === 0) {
      confirm()
      app.quit()
    } else {
      // Closing the last window may have been what asked to quit.
      mainWindow.openIfNone({ isBack: true })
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
    void tearDown(steps).then(() => {
      state = 'done'
      app.quit()
    })
  })

  app.on('window-all-closed', () => {
    // Only a Dock icon can bring the window back.
    if (!app.dock) app.quit()
  })

  // Neither the system's shutdown nor an update waits for an answer.
  for (const subscribe of [() => shell.power.onShutdown(confirm), () => app.on('quit-for-update', confirm)]) {
    try {
      subscribe()
    } catch (error) {
      console.warn('[quit] not told of a shutdown or an update:', error)
    }
  }

  return { isQuitting: () => state !== 'running' }
}
