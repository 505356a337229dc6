/*
 * Picks the zip that fits a version and processor from the feed's text, and downloads it under a
 * chain of checks. Selection answers null for anything unsuitable, while the download throws a
 * reason. The feed's digest and size travel with the selected zip: the signature vouches for the
 * digest, and the digest for the bytes. A size or digest failure after saving leaves the file for
 * the caller to remove.
 */
import { type KeyObject, verify } from 'node:crypto'
import { withoutTrailingSlashes } from '../../backend.ts'
import { removeQuietly } from '../page-bundles.ts'
import { parseFeedFiles } from '../release-feed.ts'
import { saveBody } from '../save-body.ts'

const MAX_ZIP_BYTES = 1024 ** 3
const MAX_SIG_BYTES = 1024
/**
 * Signed together with the digest, so a signature over the bare digest does not verify.
 */
const SIGNED_MESSAGE_PREFIX = 'orvane-mac-zip:v1:'

export interface MacZip {
  fileName: string
  url: string
  sigUrl: string
  sha512: string
  size: number
}

export interface ZipSource {
  feedUrl: string
  /** The only host from which a zip is fetched, wherever a setting points the feed. */
  updateHost: string
  arch: string
}

/**
 * A name without a processor counts as x64: `App-1.2.3-mac.zip` fits x64 and
 * `App-1.2.3-arm64-mac.zip` fits arm64. An architecture that is not listed matches nothing.
 */
const FITS_ARCH: Partial<Record<string, (name: string) => boolean>> = {
  arm64: (name) => name.includes('arm64'),
  x64: (name) => !/arm64|universal/.test(name),
}

function updateFileUrl(name: string, { feedUrl, updateHost }: ZipSource): string | null {
  // Without the final slash, URL resolution would replace the last folder of the feed's path by
  // the file name.
  const folder = `${withoutTrailingSlashes(feedUrl)}/`
  if (!/^[A-Za-z0-9][\w.-]*\.zip$/.test(name) || name.includes('..') || !URL.canParse(folder)) return null
  const { protocol, host, username, password, href } = new URL(name, folder)
  return protocol === 'https:' && host === updateHost && !username && !password ? href : null
}

export function selectMacZip(feedYaml: string, version: string, source: ZipSource): MacZip | null {
  // The first fitting entry decides. If it fails a later check, no other entry is tried.
  const file = parseFeedFiles(feedYaml).find(({ url }) => url.endsWith('.zip') && FITS_ARCH[source.arch]?.(url))
  if (!file) return null
  const { url: fileName, sha512, size } = file
  // A sha512 digest has 64 bytes, which base64 writes as 86 characters and two padding signs.
  if (!/^[A-Za-z0-9+/]{86}==$/.test(sha512) || size === null || size > MAX_ZIP_BYTES) return null
  // The hyphens keep 1.2.3 from matching a file for 1.2.30.
  const url = fileName.includes(`-${version}-`) && updateFileUrl(fileName, source)
  return url ? { fileName, url, sigUrl: `${url}.sig`, sha512, size } : null
}

function verifyUpdateSignature(signature: string, sha512: string, publicKey: KeyObject): boolean {
  // Node's decoder skips characters that are not base64.
  if (!/^[A-Za-z0-9+/]+={0,2}$/.test(signature)) return false
  const bytes = Buffer.from(signature, 'base64')
  // An Ed25519 signature is 64 bytes long, and Node takes null as the digest name for such keys.
  return bytes.length === 64 && verify(null, Buffer.from(SIGNED_MESSAGE_PREFIX + sha512), publicKey, bytes)
}

export interface ZipDownloadOptions {
  publicKey: KeyObject
  fetchImpl: typeof fetch
  signal: AbortSignal
  onProgress(percent: number): void
}

/** The signature covers the feed's digest, so it is verified before a byte of the zip is fetched. */
export async function downloadVerifiedZip(zip: MacZip, file: string, options: ZipDownloadOptions): Promise<void> {
  const { publicKey, fetchImpl, signal, onProgress } = options

  async function get(url: string) {
    // A redirect is not followed. Its 3xx status is not ok, so it ends as an error and never leads
    // to another host.
    const response = await fetchImpl(url, { redirect: 'manual', signal })
    if (!response.ok) throw new Error(`HTTP ${response.status} for ${url.split('/').at(-1)}`)
    return response
  }

  const signature = await (await get(zip.sigUrl)).text()
  if (signature.length > MAX_SIG_BYTES) throw new Error('signature file too large')
  if (!verifyUpdateSignature(signature.trim(), zip.sha512, publicKey))
    throw new Error('update signature does not verify')

  removeQuietly(file)
  const response = await get(zip.url)
  // A missing header becomes 0 and an unreadable one NaN. Both skip the comparison, and the bytes
  // received decide later.
  const declared = Number(response.headers.get('content-length'))
  if (declared > 0 && declared !== zip.size) throw new Error('download size does not match the feed')
  if (!response.body) throw new Error('empty download')

  let reported: number | undefined
  const { bytes, digest } = await saveBody(response, file, {
    algorithm: 'sha512',
    maxBytes: zip.size,
    tooLarge: 'download is larger than the feed says',
    onBytes(received) {
      // Rounding down keeps 100 for the complete file: 999 of 1000 bytes give 99. Repeats of the
      // same percentage are not reported.
      const percent = Math.floor((received * 100) / zip.size)
      if (percent !== reported) onProgress(percent)
      reported = percent
    },
  })
  if (bytes < zip.size) throw new Error('download is shorter than the feed says')
  if (digest.toString('base64') !== zip.sha512) throw new Error('download sha512 does not match the feed')
}
