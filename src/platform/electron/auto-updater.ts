import type { AppUpdater } from 'electron-updater'
import { errorMessage } from '../../shared/outcome.ts'
import { createEvents } from '../events.ts'
import type { ShellUpdater, ShellUpdaterEvents } from '../shell.ts'

/** Sets electron-updater to download what the feed offers and to install it when the application quits. */
export function wrapAutoUpdater(updater: AppUpdater, feedUrl: string): ShellUpdater {
  const events = createEvents<ShellUpdaterEvents>()
  updater.autoDownload = true
  updater.autoInstallOnAppQuit = true
  updater.allowPrerelease = false
  updater.logger = {
    info: (line) => console.info('[updates]', line),
    warn: (line) => console.warn('[updates]', line),
    error: (line) => console.error('[updates]', line),
  }
  // The channel goes with the feed: the updater's own `channel` setter would also allow downgrades.
  updater.setFeedURL({ provider: 'generic', url: feedUrl, channel: 'latest' })

  updater.on('checking-for-update', () => events.emit('checking'))
  updater.on('update-not-available', () => events.emit('not-available'))
  updater.on('update-available', ({ version }) => events.emit('available', version))
  updater.on('download-progress', ({ percent }) => events.emit('progress', percent))
  updater.on('update-downloaded', ({ version }) => events.emit('downloaded', version))
  updater.on('update-cancelled', () => events.emit('cancelled'))
  updater.on('error', (error) => events.emit('error', errorMessage(error)))

  return {
    async check() {
      const result = await updater.checkForUpdates()
      // A failed download is reported by the "error" event. Its promise must not end as an unhandled rejection.
      result?.downloadPromise?.catch(() => {})
    },
    on: events.on,
  }
}
