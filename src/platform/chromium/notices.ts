import { spawn } from 'node:child_process'
import type { ShellNotifications } from '../shell.ts'
import { findOnPath } from './programs.ts'

interface Notifier {
  program: string
  args(title: string, body: string): string[]
}

/** The system's own programs for notices. The one on Linux prints a word when its notice is clicked. */
const NOTIFIERS: Partial<Record<string, Notifier>> = {
  linux: {
    program: 'notify-send',
    args: (title, body) => ['--app-name=Orvane', '--wait', '--action=default=Open', '--', title, body],
  },
  darwin: {
    program: 'osascript',
    args: (title, body) => [
      ...['-e', 'on run {noticeTitle, noticeBody}'],
      ...['-e', 'display notification noticeBody with title noticeTitle sound name "default"'],
      ...['-e', 'end run', '--', title, body],
    ],
  },
}

export function createNotices(platform: string = process.platform): ShellNotifications {
  const notifier = NOTIFIERS[platform]
  return {
    isSupported: () => notifier !== undefined && findOnPath([notifier.program]) !== undefined,
    show({ title, body, onClick }) {
      if (!notifier) return
      const notice = spawn(notifier.program, notifier.args(title, body), { stdio: ['ignore', 'pipe', 'ignore'] })
      notice.on('error', (cause) => console.warn('[app] The notice was not shown.', { cause }))
      notice.stdout.once('data', onClick)
      notice.unref()
    },
  }
}
