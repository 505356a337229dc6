// Writes ustar archives, also such as no honest tool would.
import { gzipSync } from 'node:zlib'

export interface TarEntry {
  name: string
  content?: string | Buffer
  /** "0" is a file, "5" a directory, "1" and "2" are links. */
  type?: string
  prefix?: string
  /** The size field, in place of the true size. */
  size?: string
}

export const TAR_END = Buffer.alloc(1024)

export function tarEntry({ name, content = '', type = '0', prefix = '', size }: TarEntry): Buffer {
  const data = Buffer.from(content)
  const entry = Buffer.alloc(512 + Math.ceil(data.length / 512) * 512)
  entry.write(name, 0, 100)
  entry.write(size ?? data.length.toString(8).padStart(11, '0'), 124, 12, 'latin1')
  entry.write(`        ${type}`, 148)
  entry.write('ustar\x0000', 257)
  entry.write(prefix, 345, 155)
  const checksum = entry.subarray(0, 512).reduce((sum, byte) => sum + byte, 0)
  entry.write(`${checksum.toString(8).padStart(6, '0')}\0`, 148)
  data.copy(entry, 512)
  return entry
}

export const tarGz = (entries: TarEntry[]): Buffer =>
  gzipSync(Buffer.concat([...entries.map(tarEntry), TAR_END]), { level: 1 })
