import type { UpdateStatuses } from '../../../shared/stack.ts'

/** The answer to a user who asked for an update check. */
export function messageForUpdateCheck({ renderer, app }: UpdateStatuses): string {
  if (renderer.state === 'ready') {
    const subject = renderer.bundleVersion ? `UI update ${renderer.bundleVersion}` : 'A UI restore'
    return `${subject} is ready. Use the chip to reload.`
  }
  if (renderer.state === 'downloading') return 'Downloading a UI update…'
  if (app.state === 'available' && app.version) return `Version ${app.version} is available. Use the chip to download.`
  if (app.state === 'ready' && app.version) return `Version ${app.version} will install when you quit.`
  if (app.state === 'downloading') return 'Downloading an update…'
  return renderer.error || app.error || "You're up to date."
}
