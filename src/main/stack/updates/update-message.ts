import type { UpdateStatuses } from '../../../shared/stack.ts'

export const UPDATE_SERVICE_UNREACHABLE = 'Could not reach the update service.'

/** The answer to a user who asked for an update check. Without a current configuration a page update may be missed. */
export function messageForUpdateCheck({ renderer, app }: UpdateStatuses, isConfigCurrent = true): string {
  if (renderer.state === 'ready') {
    const subject = renderer.bundleVersion ? `UI update ${renderer.bundleVersion}` : 'A UI restore'
    return `${subject} is ready. Use the chip to reload.`
  }
  if (renderer.state === 'downloading') return 'Downloading a UI update…'
  if (app.state === 'available' && app.version) {
    return `Version ${app.version} is available.${app.downloadUrl ? ' Use the chip to download.' : ''}`
  }
  if (app.state === 'ready' && app.version) {
    // A staged swap is armed by the chip only: a plain quit installs nothing.
    return `Version ${app.version} ${app.restartToUpdate ? 'is ready. Use the chip to restart.' : 'will install when you quit.'}`
  }
  if (app.state === 'downloading') return 'Downloading an update…'
  return (
    renderer.error || app.error || (isConfigCurrent ? "You're up to date." : 'Could not check for updates right now.')
  )
}
