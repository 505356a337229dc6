/*
 * Checks the unpacking of page bundles from both sides. One archive made by the system's own tar
 * must come out intact, and a table of malformed or hostile ones must be refused with a fitting
 * reason. The table archives are mostly built entry by entry with tarEntry and tarGz, which allow
 * headers that ordinary tools would not write.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { TAR_END, type TarEntry, tarEntry, tarGz } from '../../../../stand-ins/backend/tar.ts'
import { extractTarGz } from './bundle-archive.ts'
import { tempFolder } from './updates-fixture.ts'

const PAGE = { name: 'index.html', content: 'page' }
/**
 * A valid page comes first, so a refusal must be due to the entry under test.
 */
const withPage = (entry: TarEntry) => tarGz([PAGE, entry])
/**
 * Compresses raw blocks as they are. The end marker has to be passed in, which lets a row leave it
 * out.
 */
const gzipped = (...parts: Buffer[]) => gzipSync(Buffer.concat(parts))

test("what the system's tar packs is unpacked, with a name that needs the prefix field", () => {
  const [source, target] = [tempFolder(), tempFolder()]
  // 131 characters with forward slashes, more than the 100 that fit the ustar name field, so tar
  // has to split the path between prefix and name.
  const deep = join('assets', 'a'.repeat(60), `${'b'.repeat(60)}.js`)
  mkdirSync(join(source, deep, '..'), { recursive: true })
  // Exactly one tar block, so no padding follows the data.
  writeFileSync(join(source, deep), 'x'.repeat(512))
  writeFileSync(join(source, 'index.html'), 'Größe')
  writeFileSync(join(source, 'empty'), '')
  // COPYFILE_DISABLE stops tar on macOS from adding "._" files, which would upset the counts.
  const archive = execFileSync('tar', ['--format=ustar', '-czf', '-', 'assets', 'empty', 'index.html'], {
    cwd: source,
    env: { ...process.env, COPYFILE_DISABLE: '1' },
  })

  // 512 bytes, 7 for "Größe" in UTF-8 and 0 for the empty file make 519. The two directories are
  // assets and the one below it.
  expect(extractTarGz(archive, target)).toEqual({ ok: true, files: 3, directories: 2, bytes: 519 })
  expect(readFileSync(join(target, deep), 'utf8')).toBe('x'.repeat(512))
  expect(readFileSync(join(target, 'index.html'), 'utf8')).toBe('Größe')
})

// Each row gives the fault, the archive and a part of the expected reason. Sizes are octal:
// 77777777777 is far above the limit, whereas 10000 is 4,096 bytes, which is allowed but more than
// the archive still holds.
test.each<[string, Buffer, string]>([
  ['no gzip', Buffer.from('<html>'), 'Could not decompress the bundle: '],
  ['a gzip bomb', gzipSync(Buffer.alloc(20_000_000)), 'Could not decompress the bundle: '],
  ['half a block', gzipped(tarEntry(PAGE), Buffer.alloc(100)), 'not a whole number of blocks'],
  ['no end marker', gzipped(tarEntry(PAGE)), 'missing its end-of-archive marker'],
  ['an altered header', gzipped(tarEntry(PAGE).fill('j', 0, 1), TAR_END), 'corrupt entry header'],
  ['a hard link', withPage({ name: 'link', type: '1' }), "unsupported entry type '1'"],
  ['a symbolic link', withPage({ name: 'link', type: '2' }), "unsupported entry type '2'"],
  ['an extended header', withPage({ name: 'pax', type: 'x' }), "unsupported entry type 'x'"],
  ['".." at the start', withPage({ name: '../out' }), 'unsafe path: "../out"'],
  ['".." in the middle', withPage({ name: 'a/../../out' }), 'unsafe path'],
  ['".." in the prefix', withPage({ prefix: '..', name: 'out' }), 'unsafe path: "../out"'],
  ['a "." part', withPage({ name: './a' }), 'unsafe path'],
  ['an absolute path', withPage({ name: '/out' }), 'unsafe path'],
  ['a drive letter', withPage({ name: 'C:out' }), 'unsafe path'],
  ['a backslash', withPage({ name: '..\\out' }), 'unsafe path'],
  ['an empty name', withPage({ name: '' }), 'unsafe path'],
  ['a base-256 size', withPage({ name: 'a', size: '\x80\0\0\0\0\0\0\0\0\0\0\x01' }), 'unreadable entry size'],
  ['a negative size', withPage({ name: 'a', size: '-1000' }), 'unreadable entry size'],
  ['a directory with data', withPage({ name: 'a/', type: '5', content: 'x' }), 'directory entry carrying data'],
  ['a size above the limit', withPage({ name: 'a', size: '77777777777' }), 'larger than allowed'],
  ['a size beyond its end', withPage({ name: 'a', size: '10000' }), 'truncated mid-entry'],
  ['too many entries', tarGz([PAGE, { name: 'a/', type: '5' }, { name: 'b' }]), 'more entries than allowed'],
  ['a file below a file', withPage({ name: 'index.html/a' }), 'Could not write index.html/a: '],
  ['only directories', tarGz([{ name: 'a/', type: '5' }]), 'contains no files'],
])('an archive with %s is refused', (_, archive, reason) => {
  // The target is a subfolder, so an entry that climbs out with ".." would land in outer, where
  // the last check sees it.
  const outer = tempFolder()
  // Low limits keep the archives small: three entries are already too many, and 20,000,000 zero
  // bytes are well past the size allowed.
  const result = extractTarGz(archive, join(outer, 'staging'), { maxUncompressedBytes: 100_000, maxEntries: 2 })
  expect(result).toEqual({ ok: false, reason: expect.stringContaining(reason) })
  // The staging folder itself may be left behind after a refusal, but nothing may appear beside
  // it.
  expect(readdirSync(outer).filter((name) => name !== 'staging')).toEqual([])
})
