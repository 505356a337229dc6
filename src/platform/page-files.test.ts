/*
 * Runs `readPageFile` on real temporary folders, with addresses inside its folder, outside it and
 * malformed.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readPageFile } from './page-files.ts'

test('the page gets the files of its folder and none beside it', async () => {
  const home = mkdtempSync(join(tmpdir(), 'orvane-files-'))
  const folder = join(home, 'page')
  mkdirSync(folder)
  writeFileSync(join(folder, 'a b.js'), 'ours')
  writeFileSync(join(home, 'secret.txt'), 'not ours')
  // Shares its beginning with the folder's name, so comparing paths without the separator would
  // let it through.
  mkdirSync(`${folder}-old`)
  writeFileSync(join(`${folder}-old`, 'secret.txt'), 'not ours')
  const answer = async (path: string) => {
    const { status, headers, body } = await readPageFile(folder, `orvane://app/${path}`)
    return [status, headers['content-type'], body.toString()]
  }
  // The escaped space is decoded and the query ignored.
  expect(await answer('a%20b.js?v=1')).toEqual([200, 'text/javascript', 'ours'])
  // `%2e%2e` is resolved by `URL` itself, `..%2F` only after decoding; a lone `%` fails to decode.
  for (const path of [
    '..%2Fsecret.txt',
    '..%5Csecret.txt',
    '%2e%2e/secret.txt',
    '..%2Fpage-old%2Fsecret.txt',
    'missing.js',
    '%',
  ])
    expect(await answer(path)).toContain(404)
})
