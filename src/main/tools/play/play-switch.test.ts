import { expect, test } from 'vitest'
import { failedResult, okResult, type StudioResult } from '../../studio/result.ts'
import { sequencedPlay } from './play-switch.ts'

const ASK_USER =
  'Studio did not accept the Play change. Do not keep retrying: ask the user to press Play and then Stop once in Studio (this resets it), then try again.'
const busy = failedResult('transport', 'busy')
const closed = failedResult('isError', 'The requested `studio_id` is not connected')

/** What the switch answers, how often it was tried and how long it waited. */
async function change(isStart: boolean, replies: StudioResult[], modes: (boolean | undefined)[], isStopped = false) {
  let tries = 0
  let waitedMs = 0
  const result = await sequencedPlay(
    {
      setPlay: async () => replies[tries++] ?? busy,
      inEdit: async () => (modes.length > 1 ? modes.shift() : modes[0]),
      aborted: () => isStopped,
      sleep: async (ms) => {
        waitedMs += ms
      },
    },
    isStart,
  )
  return [result.ok ? result.text : `${result.channel}: ${result.error}`, tries, waitedMs / 1000]
}

const started = okResult('Started')
const stopped = okResult('Stopped')
const [EDIT, PLAY, SILENT] = [true, false, undefined]

test.each([
  ['a start', [started], [PLAY], ['Started', 1, 0]],
  ['a refused start that worked', [busy], [PLAY], ['Game Started', 1, 0]],
  [
    'a start refused once',
    [busy, started],
    [SILENT, SILENT, EDIT],
    ['Started\n(The first start was refused; it started on the second try.)', 2, 1],
  ],
  ['a start refused twice', [busy], [EDIT], [`text: busy. ${ASK_USER}`, 2, 0]],
  ['a start that nobody saw', [busy], [SILENT], [`text: busy. ${ASK_USER}`, 1, 10]],
  ['a start in a window that was closed', [closed], [SILENT], [`isError: ${closed.error}`, 1, 0]],
] as const)('%s', async (_, replies, modes, expected) => {
  expect(await change(true, [...replies], [...modes])).toEqual(expected)
})

const NOT_STOPPED = `text: Stop was sent but Studio did not report Edit mode within 10s. ${ASK_USER}`

test.each([
  ['a stop', [stopped], [PLAY, EDIT], false, ['Stopped', 1, 1]],
  ['a refused stop that worked', [busy], [EDIT], false, ['Game Stopped', 1, 0]],
  ['a stop that nobody saw', [stopped], [SILENT], false, [NOT_STOPPED, 1, 10]],
  ['a stop in a window that was closed', [closed], [SILENT], false, [`isError: ${closed.error}`, 1, 0]],
  ['a stop after the run has ended', [stopped], [PLAY], true, [NOT_STOPPED, 1, 0]],
] as const)('%s', async (_, replies, modes, isStopped, expected) => {
  expect(await change(false, [...replies], [...modes], isStopped)).toEqual(expected)
})

test('a start refused to a run that has ended is not repeated', async () => {
  expect(await change(true, [busy], [EDIT], true)).toEqual([`text: busy. ${ASK_USER}`, 1, 0])
})
