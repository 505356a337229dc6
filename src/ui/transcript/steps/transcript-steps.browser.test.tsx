/*
 * Renders whole transcripts in a real browser and checks the words a reader sees. The first test
 * covers how single steps end, the others how a long run is cut short and how the live line moves
 * on. Entries come from the log fixtures, and the generating flag tells whether the run is still
 * going.
 */
import '../../base/tokens.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { TooltipProvider } from '../../controls/tooltip.tsx'
import { call, failure, result, row } from '../../testing/log-rows-fixture.ts'
import type { LogEntry } from '../log-entry.ts'
import { markToolSettled } from './live-queue.ts'
import { TranscriptSteps } from './transcript-steps.tsx'

const steps = (entries: LogEntry[], generating = false) => (
  <TooltipProvider>
    <TranscriptSteps entries={entries} generating={generating} />
  </TooltipProvider>
)

const read = () => call('script_read', { target_file: 'Open' })
const edit = () => call('edit_script', { target_file: 'Open', edits: [{ old_string: 'a', new_string: 'b' }] })
/**
 * Starts at 0, so the time of the result is the duration: 75,000 ms reads “1m 15s”.
 */
const task = () => call('Agent', { description: 'map the lobby' }, { createdAt: 0 })
const asked = () =>
  call('ask_question', {
    questions: [{ id: 'q', prompt: 'Which door?', options: ['a', 'b'].map((id) => ({ id, label: id })) }],
  })

// Pairs a call with the result that ended it. The same kind of failure reads differently by tool:
// the edit becomes “Attempted edit”, while the failed look still reads “Read Open”.
test.each<[string, LogEntry[], string]>([
  ['lost with Studio', [read(), result('Studio disconnected')], 'Cancelled Open'],
  ['stopped', [read(), result('Run stopped')], 'Discarded Open'],
  ['sent back', [edit(), failure('Rejected by user: smaller')], 'Requested changes Open smaller'],
  ['failed at a change', [edit(), failure('old_string not found')], 'Attempted edit Open'],
  ['failed at a look', [read(), failure('no such script')], 'Read Open'],
  [
    'played',
    [call('playtest'), result('playtest (12s):\nMain:4: door is nil\nHarness scripts removed.')],
    'Playtest for 12s · 1 error',
  ],
  ['done by a subagent', [task(), result('ok', { createdAt: 75_000 })], 'Delegated map the lobby · 0 steps · 1m 15s'],
  ['left by a subagent', [task()], 'Stopped · map the lobby · 0 steps'],
  [
    'failed by a subagent',
    [task(), { ...failure('x'), createdAt: 0 }],
    'Attempted delegate map the lobby · 0 steps · 0s',
  ],
  [
    'answered',
    [asked(), result('User questions responses:\nQuestion q: Selected option(s) b')],
    'Answer Which door? b',
  ],
  [
    'answered with details',
    [asked(), result('User questions responses:\nQuestion q: Selected option(s) b\nQuestion further details: of\noak')],
    'Answers Which door? b Further details of oak',
  ],
  ['compacted', [row('compaction')], 'Compacted conversation'],
])('what was %s reads so', async (_, entries, words) => {
  const { container } = await render(steps(entries))
  // biome-ignore lint/performance/useDomNodeTextContent: only the layout parts the words.
  expect(container.innerText.replace(/\s+/g, ' ').trim()).toBe(words)
})

test('a long run shows its last steps, and all of them on a press or when it is over', async () => {
  // Two more than the 60 steps that stay visible during a run. The full stop in the text keeps a
  // search for “Remark 1.” from matching “Remark 10.”.
  const log = Array.from({ length: 62 }, (_, i) => row('assistant', `Remark ${i}.`))
  const screen = await render(steps(log, true))
  const first = page.getByText('Remark 0.')
  const more = page.getByRole('button', { name: 'Show 2 earlier steps' })
  expect(first.query()).toBeNull()
  await more.click()
  await expect.element(first).toBeVisible()
  expect(more.query()).toBeNull()
  // The next part needs a list that nobody has expanded, and page would otherwise search both.
  await screen.unmount()

  const other = await render(steps(log.slice(1), true))
  // Exact, because “Show 1 earlier steps” would also match as a substring and hide a wrong plural.
  await expect.element(page.getByRole('button', { name: 'Show 1 earlier step', exact: true })).toBeVisible()
  // The same entries with the run over: the hidden step appears without a press, and the button
  // goes.
  await other.rerender(steps(log.slice(1)))
  await expect.element(page.getByText('Remark 1.')).toBeVisible()
  expect(page.getByRole('button').query()).toBeNull()
})

test('the live line goes on to the next call once a tool is done, before its result is there', async () => {
  // The ids matter here, since a tool is marked as settled by its id.
  const first = call('script_read', { target_file: 'Door' }, { toolUseId: 'first' })
  const second = call('script_grep', { query: 'key' }, { toolUseId: 'second' })
  await render(steps([first, second], true))
  const live = page.getByText('Reading').last()
  await expect.element(live).toBeVisible()
  // No result entry is added and nothing is rendered again from here, so the mark alone has to
  // move the live line.
  markToolSettled('first')
  // Polls because the line changes some time after the mark, not within the call.
  await expect.poll(() => live.query()).toBeNull()
  await expect.element(page.getByText('Searching')).toBeVisible()
})
