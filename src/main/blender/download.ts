import { createHash, type Hash } from 'node:crypto'
import { createReadStream, statSync } from 'node:fs'
import { open, rm } from 'node:fs/promises'
import { errorMessage } from '../../shared/outcome.ts'
import type { BlenderAsset } from './release.ts'

/** An error whose message is shown to the user. */
export class InstallError extends Error {
  readonly retryable: boolean

  constructor(message: string, retryable = false) {
    super(message)
    this.retryable = retryable
  }
}

export interface DownloadProgress {
  received: number
  resumed: boolean
  attempt: number
  retrying: boolean
}

export interface DownloadOptions {
  asset: BlenderAsset
  file: string
  /** Cancels the download; the partial file stays. */
  signal: AbortSignal
  onProgress(progress: DownloadProgress): void
  fetchFn: typeof fetch
  sleep(ms: number, signal: AbortSignal): Promise<void>
  stallMs: number
  maxAttempts: number
  backoffMs: readonly number[]
}

function fileSize(file: string): number {
  try {
    return statSync(file).size
  } catch {
    return 0
  }
}

/** The size of a download that can be continued; 0 when there is none. */
export function partialBytes(file: string, asset: BlenderAsset): number {
  const size = fileSize(file)
  return size < asset.bytes ? size : 0
}

async function hashFile(file: string, hash: Hash) {
  for await (const chunk of createReadStream(file)) hash.update(chunk)
}

function friendlyNetworkError(error: unknown): string {
  const text = `${errorMessage(error)} ${error instanceof Error ? errorMessage(error.cause ?? '') : ''}`
  if (/stalled/i.test(text)) return 'The download stalled. Check your connection and try again.'
  if (/ENOTFOUND|EAI_AGAIN|ERR_NAME_NOT_RESOLVED|ERR_INTERNET_DISCONNECTED|offline/i.test(text)) {
    return 'No internet connection. Reconnect and try again.'
  }
  return 'The connection dropped. Check your connection and try again.'
}

/** An error of the disk, such as a full one, which must not be blamed on the connection. */
const isFileError = (error: unknown) => ['open', 'write'].includes((error as NodeJS.ErrnoException)?.syscall ?? '')

const REFUSED_STATUS = 403
const MAC_PROGRAM = '/Applications/Blender.app/Contents/MacOS/Blender'

/** Applications on a Mac get no variables of a shell. */
const refusalOf = ({ kind }: BlenderAsset) =>
  `Blender's download site refused the download (HTTP 403). Install Blender 4.2 or later yourself, ${
    kind === 'dmg'
      ? `run "launchctl setenv TESSELYN_BLENDER_PATH ${MAC_PROGRAM}" in Terminal`
      : 'set the environment variable TESSELYN_BLENDER_PATH to its program'
  }, then start Orvane again.`

async function requestRest({ asset, file, fetchFn }: DownloadOptions, offset: number, signal: AbortSignal) {
  const request = (url: string) => fetchFn(url, { signal, headers: offset ? { Range: `bytes=${offset}-` } : {} })
  let response = await request(asset.url)
  if (response.status === REFUSED_STATUS && asset.fallbackUrl) response = await request(asset.fallbackUrl)
  const { ok, status, body } = response
  if (status === REFUSED_STATUS) throw new InstallError(refusalOf(asset))
  if (status === 416) {
    await rm(file, { force: true })
    throw new InstallError('The partial download was out of date.', true)
  }
  if (!ok) {
    throw new InstallError(`Download failed (HTTP ${status}).`, status === 408 || status === 429 || status >= 500)
  }
  if (!body) throw new InstallError('The server sent an empty response.', true)
  // A server that ignores the range sends the whole file.
  return { body, resumed: offset > 0 && status !== 200 }
}

async function downloadOnce(options: DownloadOptions, attempt: number) {
  const { asset, file, onProgress } = options
  if (fileSize(file) > asset.bytes) await rm(file)
  let received = fileSize(file)
  let hash = createHash('sha256')
  if (received > 0) await hashFile(file, hash)

  if (received < asset.bytes) {
    const stall = new AbortController()
    const watchdog = setTimeout(() => stall.abort('stalled'), options.stallMs)
    const exchange = AbortSignal.any([options.signal, stall.signal])
    try {
      onProgress({ received, resumed: received > 0, attempt, retrying: false })
      const { body, resumed } = await requestRest(options, received, exchange)
      if (!resumed) [received, hash] = [0, createHash('sha256')]
      const output = await open(file, resumed ? 'a' : 'w')
      try {
        for await (const chunk of body) {
          exchange.throwIfAborted()
          await output.appendFile(chunk)
          hash.update(chunk)
          received += chunk.length
          if (received > asset.bytes) break
          watchdog.refresh()
          onProgress({ received, resumed, attempt, retrying: false })
        }
      } finally {
        await output.close()
      }
    } finally {
      clearTimeout(watchdog)
      // Releases the connection of an answer that was not read to its end.
      stall.abort()
    }
  }

  if (received !== asset.bytes) throw new InstallError('The connection closed before the download finished.', true)
  if (hash.digest('hex') !== asset.sha256) {
    await rm(file, { force: true })
    throw new InstallError('The download did not match the checksum Blender publishes, so it was discarded. Try again.')
  }
}

/** Resolves once the file is complete and has the asset's digest. Continues a partial file, and retries. */
export async function download(options: DownloadOptions): Promise<void> {
  const { asset, file, signal, backoffMs } = options
  for (let attempt = 1; ; attempt += 1) {
    signal.throwIfAborted()
    try {
      await downloadOnce(options, attempt)
      return signal.throwIfAborted()
    } catch (cause) {
      if (signal.aborted || isFileError(cause)) throw cause
      const error = cause instanceof InstallError ? cause : new InstallError(friendlyNetworkError(cause), true)
      if (!error.retryable || attempt >= options.maxAttempts) throw error
    }
    const received = partialBytes(file, asset)
    options.onProgress({ received, resumed: received > 0, attempt, retrying: true })
    await options.sleep(backoffMs[attempt - 1] ?? backoffMs.at(-1) ?? 0, signal)
  }
}

const SAMPLE_MS = 400

/** Smoothed bytes per second, from the bytes received so far. */
export function createSpeedMeter(now: () => number) {
  let sample: { time: number; bytes: number } | undefined
  let speed = 0
  return (bytes: number): number => {
    const time = now()
    if (sample && time - sample.time < SAMPLE_MS) return speed
    // The count falls when a download starts over.
    const instant = sample ? (Math.max(0, bytes - sample.bytes) * 1000) / (time - sample.time) : 0
    speed = speed === 0 ? instant : 0.7 * speed + 0.3 * instant
    sample = { time, bytes }
    return speed
  }
}
