import { join } from 'node:path'
import { entriesOf, fieldsOf, textOf } from '../../shared/outside-data.ts'
import { readRecordSync } from '../stores/small-files.ts'

/**
 * What a build brings along: the `orvane` member of the application's package.json. An address that is left out is
 * empty, and without a backend address the application works in local mode. No variable can replace a public key.
 */
export function readBuildSettings(appPath: string) {
  const settings = fieldsOf(readRecordSync(join(appPath, 'package.json')).orvane)
  return {
    apiBaseUrl: textOf(settings.apiBaseUrl),
    accountsUrl: textOf(settings.accountsUrl),
    updateFeedUrl: textOf(settings.updateFeedUrl),
    downloadPageUrl: textOf(settings.downloadPageUrl),
    posthogHost: textOf(settings.posthogHost),
    posthogApiKey: textOf(settings.posthogApiKey),
    /** Raw Ed25519 keys in base64, by key id. They verify the configuration and page bundles. */
    updatePublicKeys: Object.fromEntries(entriesOf(settings.updatePublicKeys).map(([id, key]) => [id, textOf(key)])),
    /** A raw Ed25519 key in base64. It verifies the zips with which a Mac updates itself from the feed's host. */
    appUpdatePublicKey: textOf(settings.appUpdatePublicKey),
    /** The build writes it beside the page. */
    bundledRendererId: textOf(readRecordSync(join(appPath, 'dist', 'page', 'bundle.json')).id) || null,
  }
}

export type BuildSettings = ReturnType<typeof readBuildSettings>
