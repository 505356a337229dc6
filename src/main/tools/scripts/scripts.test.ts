/*
 * Runs the script tools against a test place and checks the text that the agent gets for reads,
 * searches and greps. One place with six scripts is opened before the tests and shared by all but
 * the last. Its scripts differ in number of lines, width of lines and how awkward their source is
 * to search for. The Play test starts the game in that shared place and stops it again before its
 * final check. The last test needs an older server and so opens a place of its own.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { openTestPlace } from '../../studio/studio-fixture.ts'
import { connectTools, openStudioTools } from '../tool-fixture.ts'

const lines = (count: number, text: string) =>
  Array.from({ length: count }, (_, index) => `${text}${index + 1}`).join('\n')

const script = (name: string, source: string) => ({ path: `ServerScriptService.${name}`, className: 'Script', source })

let place: Awaited<ReturnType<typeof openStudioTools>>
beforeAll(async () => {
  place = await openStudioTools({
    scripts: [
      script('Long', lines(1200, 'local a')),
      script('Wide', lines(600, 'x'.repeat(100))),
      script('Endless', 'y'.repeat(50_000)),
      script('Huge', lines(3000, 'z'.repeat(50))),
      script('Door', '-- door\n\n\nlocal function open()\nend\n\nopen()\nprint("Path: x")\nprint("a|b")'),
      script('Pay', 'coins.Value = 0\ncoins.Value += 50'),
    ],
  })
})
afterAll(() => place.close())

test.each([
  ['Long', {}, 500, '\n\n[Showing lines 1-500 of 1200. Read further with'],
  ['Long', { should_read_entire_file: true, start_line_one_indexed: 7 }, 500, '\n\n[Showing lines 1-500 of 1200. '],
  ['Long', { start_line_one_indexed: 900 }, 301, '→local a1200'],
  ['Long', { start_line_one_indexed: 0, end_line_one_indexed_inclusive: -3 }, 1, '     1→local a1'],
  [
    'Long',
    { start_line_one_indexed: 2000, end_line_one_indexed_inclusive: 2100 },
    0,
    'No lines in 2000-2100. The script has 1200 lines.',
  ],
  ['Wide', {}, 361, '\n\n[Cut at line 361 of 500: too long for one read. '],
  ['Endless', {}, 1, '\n\n[Cut at line 1 of 1: too long for one read. '],
  ['Huge', { start_line_one_indexed: 2 }, 657, '\n\n[Cut at line 658 of 3000: too long for one read. '],
])('%s read with %j', async (name, range, count, note) => {
  const text = await place.ask('script_read', { target_file: `game.ServerScriptService.${name}`, ...range })
  // Rows are counted by their number and arrow; match gives null when there are none, as for
  // 2000-2100, hence the empty array.
  expect(text.match(/^ *\d+→/gm) ?? []).toHaveLength(count)
  expect(text).toContain(note)
  expect(text.length).toBeLessThan(40_500)
})

const PLAIN_TEXT =
  'No matches for that as a Luau pattern (characters like ( ) . % - are pattern syntax), so it was searched as plain text instead:\n'
const DOOR = 'Path: game.ServerScriptService.Door | Line:'

test.each([
  ['function open', `${DOOR} 4 | local function open()`],
  ['open(', `${PLAIN_TEXT}${DOOR} 4 | local function open()\n${DOOR} 7 | open()`],
  ['coins.Value +=', 'Path: game.ServerScriptService.Pay | Line: 2 | coins.Value += 50'],
  ['Value = %d', 'Path: game.ServerScriptService.Pay | Line: 1 | coins.Value = 0'],
  ['"Path: x")', `${DOOR} 8 | print("Path: x")`],
  ['"a|b"', `${DOOR} 9 | print("a|b")`],
  [
    'function (|b")|b")',
    `Luau patterns have no "|" alternation, so each alternative was searched on its own (function ( / b")):\n${DOOR} 9 | print("a|b")`,
  ],
  ['nowhere(', 'No matches found for the given query.'],
])('grep %s', async (query, expected) => {
  expect(await place.ask('script_grep', { query })).toBe(expected)
})

const MORE = 'Only 50 matches are shown, and there may be more.'

test('an alternative with many hits leaves room for the others', async () => {
  const found = await place.ask('script_grep', { query: 'local a|function open' })
  // The slice drops the heading above the rows and the blank line and note below them, which
  // leaves 50 rows: 49 of the first alternative and 1 of the second.
  expect(found.split('\n').slice(1, -2)).toEqual([
    ...Array.from(
      { length: 49 },
      (_, index) => `Path: game.ServerScriptService.Long | Line: ${index + 1} | local a${index + 1}`,
    ),
    `${DOOR} 4 | local function open()`,
  ])
  expect(found).toContain(`\n\n${MORE}`)
  expect(await place.ask('script_grep', { query: 'local a' })).toContain(`| local a50\n\n${MORE}`)
})

test('a script is found by its name, and a wrong path says how', async () => {
  expect(await place.ask('script_search', { keywords: 'nothing, doo' })).toBe('Path: game.ServerScriptService.Door')
  expect(await place.ask('script_read', { target_file: 'ServerScriptService.Dor' })).toMatch(
    /^Error \(isError\): .*\nCheck the path: it must start with game\./,
  )
})

test('in Play the agent is told where the server scripts are', async () => {
  const play = (is_start: boolean) => place.client.call('start_stop_play', { is_start, studio_id: place.studioId })
  await play(true)
  expect(await place.ask('script_read', { target_file: 'ServerScriptService.Dor' })).toContain(
    '\nStudio is in Play mode, where script tools only see',
  )
  const hidden = /^No .* found.*\n\nStudio is in Play mode, where script tools only see/
  expect(await place.ask('script_grep', { query: 'function open' })).toMatch(hidden)
  expect(await place.ask('script_search', { keywords: 'Door' })).toMatch(hidden)
  await play(false)
  expect(await place.ask('script_grep', { query: 'function open' })).toBe(
    'Path: game.ServerScriptService.Door | Line: 4 | local function open()',
  )
})

test('with an earlier server, which searches the saved scripts also in Play, the agent is not told to stop the game', async () => {
  const earlier = await openTestPlace({ scripts: [script('Door', 'open()')] }, 'older')
  onTestFinished(earlier.close)
  await earlier.client.call('start_stop_play', { is_start: true, studio_id: earlier.studioId })
  const { ask } = await connectTools(earlier.client, { context: { windowId: earlier.studioId } })
  // The whole answer is compared, so an added Play hint would fail here.
  expect(await ask('script_grep', { query: 'open' })).toBe(`${DOOR} 1 | open()`)
})
