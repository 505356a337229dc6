import type { Shell, ShellWindow } from '../../platform/shell.ts'

/**
 * Tells the user, over the first window, that nothing of this session will be kept. Nothing waits for the answer, and a
 * box that cannot be shown holds nothing up.
 */
export function createDataFolderWarning({ app, messageBox }: Shell) {
  let wasShown = false
  return (window: ShellWindow): void => {
    if (!app.unwritableFolder || wasShown) return
    wasShown = true
    const box = {
      message: 'Orvane cannot write to its data folder.',
      detail: `Your chats cannot be shown, and what you write now is lost when you quit. Make this folder writable, then start Orvane again: ${app.unwritableFolder}`,
      buttons: ['OK'],
      defaultId: 0,
      cancelId: 0,
    }
    messageBox(box, window).catch((cause) => console.warn('[app] the data folder warning was not shown', { cause }))
  }
}
