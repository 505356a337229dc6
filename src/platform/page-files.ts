import { readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'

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

export const pageFile = (status: number, type: string, body: string | Buffer) => ({
  status,
  // Two bundles have files of the same name at the same address.
  headers: { 'content-type': type, 'cache-control': 'no-store' },
  body: typeof body === 'string' ? Buffer.from(body) : body,
})

const MISSING = pageFile(404, 'text/plain', 'There is no such file.')

/** Answers an address of the page's origin with a file of this folder, and never with one outside it. */
export async function readPageFile(folder: string, address: string) {
  try {
    const path = join(folder, decodeURIComponent(new URL(address).pathname))
    if (!path.startsWith(folder + sep)) return MISSING
    return pageFile(200, TYPES[extname(path)] ?? 'application/octet-stream', await readFile(path))
  } catch {
    return MISSING
  }
}
