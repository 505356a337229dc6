import { readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'

/** The page's own origin: secure, with lasting storage, and never looked up in any network. */
export const PAGE_ORIGIN = 'https://orvane.localhost'

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

/** An answer as the browser takes it. */
export interface FileAnswer {
  responseCode: number
  responseHeaders: { name: string; value: string }[]
  /** Base64. */
  body: string
}

const answer = (responseCode: number, type: string, body: string | Buffer): FileAnswer => ({
  responseCode,
  responseHeaders: [
    { name: 'content-type', value: type },
    { name: 'cache-control', value: 'no-store' },
  ],
  body: Buffer.from(body).toString('base64'),
})

const MISSING = answer(404, 'text/plain', 'There is no such file.')

/** What a window shows that has no page of its own. */
export const EMPTY_DOCUMENT = answer(200, 'text/html', '<!doctype html><title>Orvane</title>')

/** Answers an address of the page's origin with a file of this folder, and never with one outside it. */
export async function answerFromFolder(folder: string, address: string): Promise<FileAnswer> {
  try {
    const path = join(folder, decodeURIComponent(new URL(address).pathname))
    if (!path.startsWith(folder + sep)) return MISSING
    return answer(200, TYPES[extname(path)] ?? 'application/octet-stream', await readFile(path))
  } catch {
    return MISSING
  }
}
