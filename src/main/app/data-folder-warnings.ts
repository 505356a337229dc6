import { basename } from 'node:path'
import type { MessageBox, Shell, ShellWindow } from '../../platform/shell.ts'
import type { UnreadFile } from '../stores/json-store.ts'

type Warning = Pick<MessageBox, 'message' | 'detail'>

const list = (paths: readonly string[]) => new Intl.ListFormat('en').format(paths.map((path) => basename(path)))

const unwritable = (folder: string): Warning => ({
  message: 'Orvane cannot write to its data folder.',
  detail: `Your chats cannot be shown, and what you write now is lost when you quit. Make this folder writable, then start Orvane again: ${folder}`,
})

const unread = (folder: string, files: readonly UnreadFile[]): Warning => ({
  message: 'Orvane has started without some of your data.',
  detail: `Another program kept Orvane from reading ${list(files.map(({ path }) => path))}. To have the old content back, quit Orvane and start it again later. If something new was written meanwhile, the old content is in ${folder}, kept as ${list(files.map(({ keptAs }) => keptAs))}.`,
})

/**
 * Tells the user, over a window, what of the data folder cannot be used. Nothing waits for the answer, and a box that
 * cannot be shown holds nothing up.
 */
export function createDataFolderWarnings({ app, messageBox }: Shell) {
  const untold: Warning[] = app.unwritableFolder ? [unwritable(app.unwritableFolder)] : []
  let window: ShellWindow | undefined
  let heldFiles: Promise<UnreadFile | undefined>[] = []

  function tell() {
    if (!window || window.isDestroyed()) return
    for (const warning of untold.splice(0)) {
      messageBox({ ...warning, buttons: ['OK'], defaultId: 0, cancelId: 0 }, window).catch((cause) =>
        console.warn('[app] the data folder warning was not shown', { cause }),
      )
    }
  }

  return {
    windowShown(shown: ShellWindow): void {
      window = shown
      tell()
    },

    /** All files that are held at the same time are told in one box. */
    async fileHeld(outcome: Promise<UnreadFile | undefined>): Promise<void> {
      heldFiles.push(outcome)
      if (heldFiles.length > 1) return
      const outcomes: (UnreadFile | undefined)[] = []
      // Others may turn up meanwhile.
      for (const held of heldFiles) outcomes.push(await held)
      heldFiles = []
      const files = outcomes.filter((file) => file !== undefined)
      if (files.length === 0) return
      untold.push(unread(app.folder('userData'), files))
      tell()
    },
  }
}
