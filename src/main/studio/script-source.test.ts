import { expect, test } from 'vitest'
import { failedResult, okResult } from './result.ts'
import { readScriptListing, type ScriptPart } from './script-source.ts'

/** Studio's server cuts long replies, puts a note behind a range that ends too far, and refuses one that begins there. */
const studioWith = (script: string[]) => ({
  async call(_: string, input: Record<string, unknown>) {
    const first = Number(input.start_line_one_indexed ?? 1)
    const end = Number(input.end_line_one_indexed_inclusive ?? script.length)
    if (first > script.length) return failedResult('isError', `(${first}) exceeds file length (${script.length})`)
    const lines = script.slice(first - 1, end).map((line, index) => `${first + index}→${line}`)
    if (end > script.length) lines.push(`Note: Requested to read until line ${end}, but file only has ${script.length}`)
    return okResult(lines.join('\n').slice(0, 100_000))
  },
})

test('a script of any length is read whole', async () => {
  const wrong: number[] = []
  for (let count = 3700; count <= 4100; count += 20) {
    const script = Array.from({ length: count }, (_, index) => `local value${index} = "${'x'.repeat(index % 50)}"`)
    const listing = await readScriptListing(studioWith(script), 'game.ServerScriptService.Long')
    const expected = script.map((line, index) => `${index + 1}→${line}`).join('\n')
    if (!listing.ok || listing.text !== expected) wrong.push(count)
  }
  expect(wrong).toEqual([])
})

test('where Studio ignores the range, a script that is too long ends with an error', async () => {
  const script = Array.from({ length: 9000 }, (_, index) => `local value${index} = ${index}`)
  const studio = studioWith(script)
  const ignoringRange: typeof studio = { call: (tool) => studio.call(tool, {}) }
  const read = (part?: ScriptPart) => readScriptListing(ignoringRange, 'game.ServerScriptService.Long', part)
  expect(
    await read({ should_read_entire_file: false, start_line_one_indexed: 5, end_line_one_indexed_inclusive: 9 }),
  ).toMatchObject({ ok: true, text: expect.stringContaining('9→local value8 = 8') })
  expect(await read()).toMatchObject({
    ok: false,
    error: expect.stringMatching(
      /^game\.ServerScriptService\.Long is too long: this Studio gives only its first \d+ lines/,
    ),
  })
})
