import { createHash } from 'node:crypto'
import { mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'

export interface SaveBodyOptions {
  algorithm: 'sha256' | 'sha512'
  maxBytes: number
  /** The message of the error when the body has more than `maxBytes`. */
  tooLarge: string
  onBytes?(received: number): void
}

/** Streams a download into a file that only this user can read, and hashes it on the way. */
export async function saveBody(response: Response, path: string, options: SaveBodyOptions) {
  const hash = createHash(options.algorithm)
  let bytes = 0
  await mkdir(dirname(path), { recursive: true })
  const file = await open(path, 'w', 0o600)
  try {
    // Leaving the loop cancels the transfer.
    for await (const chunk of response.body ?? []) {
      bytes += chunk.length
      if (bytes > options.maxBytes) throw new Error(options.tooLarge)
      hash.update(chunk)
      await file.appendFile(chunk)
      options.onBytes?.(bytes)
    }
  } finally {
    await file.close()
  }
  return { bytes, digest: hash.digest() }
}
