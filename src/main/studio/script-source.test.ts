import { expect, test } from 'vitest'
import { failedResult, okResult } from './result.ts'
import { readScriptListing } from './script-source.ts'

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
