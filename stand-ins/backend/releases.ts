/** Plays the update host: archives of page bundles, and the release feed with installers and signed zips. */
import { createHash } from 'node:crypto'
import type { Answer } from '../web/service.ts'
import { signText } from './signing.ts'

export const UPDATE_HOST = 'updates.orvane.test'
export const FEED_URL = `https://${UPDATE_HOST}/releases`
export const DOWNLOAD_PAGE_URL = 'https://orvane.test/download'

export function createReleases() {
  const files = new Map<string, string | Buffer>()

  const answer: Answer = ({ path }) => (files.has(path) ? { body: files.get(path) } : { status: 404 })

  return {
    answer,

    /** Serves this archive, and returns the offer that a configuration carries as `renderer_override`. */
    addBundle(version: string, archive: Buffer) {
      const path = `/bundles/${encodeURIComponent(version)}.tgz`
      const sha256 = createHash('sha256').update(archive).digest('hex')
      files.set(path, archive)
      const url = `https://${UPDATE_HOST}${path}`
      return {
        bundle_version: version,
        min_app_version: '0.0.1',
        sha256,
        signature: signText(sha256),
        key_id: 'k1',
        url,
      }
    },

    /** Puts a release into the feed, as electron-builder writes it. A zip goes to the feed for macOS, with its signature. */
    publish(version: string, name = `Orvane-Setup-${version}.exe`, content: Buffer = Buffer.from(name)): string {
      const sha512 = createHash('sha512').update(content).digest('base64')
      const yaml = [
        `version: ${version}`,
        'files:',
        `  - url: ${name}`,
        `    sha512: ${sha512}`,
        `    size: ${content.length}`,
        `path: ${name}`,
        `sha512: ${sha512}`,
        `releaseDate: '${new Date().toISOString()}'\n`,
      ].join('\n')
      files.set(`/releases/${name}`, content)
      if (name.endsWith('.zip')) {
        files.set(`/releases/${name}.sig`, `${signText(`orvane-mac-zip:v1:${sha512}`)}\n`)
        files.set('/releases/latest-mac.yml', yaml)
      } else {
        // electron-updater chooses the file by the system on which the test runs.
        for (const file of ['latest', 'latest-linux', 'latest-linux-arm64']) files.set(`/releases/${file}.yml`, yaml)
      }
      return yaml
    },
  }
}
