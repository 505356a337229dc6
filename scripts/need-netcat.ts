import { spawnSync } from 'node:child_process'
import { installPackage } from './need-browser.ts'

/** Not every netcat knows Unix-domain sockets. */
function hasNetcat(): boolean {
  const { stdout, stderr } = spawnSync('/usr/bin/nc', ['-h'], { encoding: 'utf8' })
  return /^\s*-U\b/m.test(`${stdout}\n${stderr}`)
}

/** The launcher for outside agents runs the netcat that comes with macOS; on Linux that is a package. */
export function needNetcat(): void {
  if (process.platform !== 'linux' || hasNetcat()) return
  installPackage('netcat-openbsd', 'netcat')
  if (!hasNetcat()) console.error('The tests of outside agents need /usr/bin/nc from the package netcat-openbsd.')
}
