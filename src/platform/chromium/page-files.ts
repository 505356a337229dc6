import { readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'

/** The page's own origin: secure, with lasting storage, and known to no network. */
export const PAGE_ORIGIN = 'https://orvane.invalid'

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

export interface FileAnswer {
  status: number
  type: string
  body: Buffer
}

const MISSING: FileAnswer = { status: 404, type: 'text/plain', body: Buffer.from('There is no such file.') }

/** Answers an address of the page's origin with a file of this folder, and never with one outside it. */
export async function answerFromFolder(folder: string, address: string): Promise<FileAnswer> {
  try {
    const path = join(folder, decodeURIComponent(new URL(address).pathname))
    if (!path.startsWith(folder + sep)) return MISSING
    return { status: 200, type: TYPES[extname(path)] ?? 'application/octet-stream', body: await readFile(path) }
  } catch {
    return MISSING
  }
}

/** What a window shows that has no page of its own. */
export const EMPTY_DOCUMENT: FileAnswer = {
  status: 200,
  type: 'text/html',
  body: Buffer.from('<!doctype html><title>Orvane</title>'),
}
