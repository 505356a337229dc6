// Reads the part of the ustar format that a page bundle needs: regular files and directories.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve, sep } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { errorMessage } from '../../../shared/outcome.ts'

const BLOCK = 512
const CHECKSUM = { offset: 148, width: 8 }
const DEFAULT_MAX_UNCOMPRESSED_BYTES = 384 * 1024 * 1024
const DEFAULT_MAX_ENTRIES = 20_000

export interface ArchiveLimits {
  maxUncompressedBytes?: number
  maxEntries?: number
}

type Refusal = { ok: false; reason: string }
export type ExtractResult = { ok: true; files: number; directories: number; bytes: number } | Refusal

const refused = (reason: string): Refusal => ({ ok: false, reason })

function readString(block: Buffer, offset: number, width: number): string {
  const field = block.subarray(offset, offset + width)
  const end = field.indexOf(0)
  return field.toString('utf8', 0, end === -1 ? width : end)
}

/** Null for anything but octal digits, which includes the base-256 form. */
function readOctal(block: Buffer, offset: number, width: number): number | null {
  const [digits = ''] = readString(block, offset, width).split(' ')
  return /^[0-7]*$/.test(digits) ? Number.parseInt(digits || '0', 8) : null
}

const isZeroBlock = (block: Buffer) => block.every((byte) => byte === 0)

function headerChecksumMatches(block: Buffer): boolean {
  const { offset, width } = CHECKSUM
  const summed = Buffer.from(block).fill(' ', offset, offset + width)
  return summed.reduce((sum, byte) => sum + byte, 0) === readOctal(block, offset, width)
}

function isSafeArchivePath(name: string): boolean {
  const parts = name.replace(/\/$/, '').split('/')
  return !/[\\\0]|^[A-Za-z]:/.test(name) && parts.every((part) => part !== '' && part !== '.' && part !== '..')
}

function readHeader(block: Buffer): { ok: true; name: string; size: number; isDirectory: boolean } | Refusal {
  if (!headerChecksumMatches(block)) return refused('Bundle archive has a corrupt entry header.')
  const type = block.toString('latin1', 156, 157)
  if (!['0', '\0', '5'].includes(type)) return refused(`Bundle archive contains an unsupported entry type '${type}'.`)
  const prefix = readString(block, 345, 155)
  const name = (prefix && `${prefix}/`) + readString(block, 0, 100)
  if (!isSafeArchivePath(name)) return refused(`Bundle archive contains an unsafe path: ${JSON.stringify(name)}`)
  const size = readOctal(block, 124, 12)
  if (size === null) return refused('Bundle archive has an unreadable entry size.')
  const isDirectory = type === '5'
  if (isDirectory && size !== 0) return refused('Bundle archive has a directory entry carrying data.')
  return { ok: true, name, size, isDirectory }
}

/** Unpacks a .tgz and stops at the first problem. The caller removes what was written until then. */
export function extractTarGz(archive: Uint8Array, destination: string, limits: ArchiveLimits = {}): ExtractResult {
  const { maxUncompressedBytes = DEFAULT_MAX_UNCOMPRESSED_BYTES, maxEntries = DEFAULT_MAX_ENTRIES } = limits
  let tar: Buffer
  try {
    tar = gunzipSync(archive, { maxOutputLength: maxUncompressedBytes })
  } catch (error) {
    return refused(`Could not decompress the bundle: ${errorMessage(error)}`)
  }
  if (tar.length % BLOCK !== 0) return refused('Bundle archive is truncated (not a whole number of blocks).')

  const root = resolve(destination)
  const written = { files: 0, directories: 0, bytes: 0 }
  for (let offset = 0; offset < tar.length; ) {
    const start = offset + BLOCK
    const block = tar.subarray(offset, start)
    if (isZeroBlock(block))
      return written.files > 0 ? { ok: true, ...written } : refused('Bundle archive contains no files.')

    const header = readHeader(block)
    if (!header.ok) return header
    const { name, size, isDirectory } = header
    written.bytes += size
    if (written.bytes > maxUncompressedBytes) return refused('Bundle archive is larger than allowed.')
    if (written.files + written.directories >= maxEntries)
      return refused('Bundle archive has more entries than allowed.')
    const path = join(root, name)
    if (!path.startsWith(root + sep)) return refused(`Bundle archive entry escapes the staging directory: ${name}`)
    if (start + size > tar.length) return refused('Bundle archive is truncated mid-entry.')

    try {
      mkdirSync(isDirectory ? path : dirname(path), { recursive: true })
      if (!isDirectory) writeFileSync(path, tar.subarray(start, start + size))
    } catch (error) {
      return refused(`Could not write ${name}: ${errorMessage(error)}`)
    }
    written[isDirectory ? 'directories' : 'files'] += 1
    offset = start + Math.ceil(size / BLOCK) * BLOCK
  }
  return refused('Bundle archive is missing its end-of-archive marker.')
}
