import { afterEach, beforeEach, expect, test } from 'vitest'
import { writeAutoKeep } from '../../base/prefs.ts'
import { shown, startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

/** A chat with one finished turn for each of these messages; each has changed a script as often as it says. */
async function startWithTurns(turns: Record<string, number>) {
  const page = startPage()
  const panel = await page.open()
  for (const [text, edits] of Object.entries(turns)) {
    await page.say(panel, text)
    await page.after(() => {
      page.run().agent.send({ type: 'session', sessionId: 's' })
      for (let i = 0; i < edits; i += 1) page.main.applyEdit(page.run())
      page.main.finish(page.run(), `chain of ${text}`)
    })
    await page.wait(1000)
  }
  const askedToUndo = () => page.main.asked('agent:rollbackToRuns').map(({ runIds }) => runIds)
  return { page, panel, askedToUndo }
}

test('undoing a message takes back all since, and brings its text back', async () => {
  const { page, panel, askedToUndo } = await startWithTurns({ first: 1, second: 1, third: 1 })
  const runIds = [...panel.get().log].flatMap(({ kind, runId }) => (kind === 'user' ? [runId] : []))
  panel.setInput('draft')
  panel.askToUndo(panel.get().log.findIndex(({ text }) => text === 'second'))
  await page.after(panel.undo)
  expect(askedToUndo()).toEqual([runIds.slice(1)])
  expect(panel.get().input).toBe('second\ndraft')
  expect(page.stored()).toEqual(shown(panel))
  expect(shown(panel)).toHaveLength(3)

  // The agent forgets the same.
  await page.after(panel.trySend)
  expect(page.main.asked('agent:run').at(-1)).toMatchObject({ resumeAt: 'chain of first' })
})

test('edits made after a message to the working agent are undone with its whole run', async () => {
  const { page, panel, askedToUndo } = await startWithTurns({})
  await page.say(panel, 'go')
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  await page.say(panel, 'and red')
  const { runId } = page.run()
  await page.after(() => {
    page.main.askModel(page.run())
    page.main.applyEdit(page.run())
    page.main.finish(page.run())
  })
  panel.askToUndo(panel.get().log.findIndex(({ text }) => text === 'and red'))
  await page.after(panel.undo)
  expect(askedToUndo()).toEqual([[runId]])
  expect(panel.get()).toMatchObject({ input: 'go\n\nand red', log: [] })
  expect(page.stored()).toEqual([])
})

test('a queued message that the agent reads while an undo ends its run comes back, too', async () => {
  const { page, panel } = await startWithTurns({})
  await page.say(panel, 'go')
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  await page.say(panel, 'and red')
  const plan = { planId: 'p', planSummary: 'Shop', planDescription: '', planBody: '', planSteps: ['Build'] }
  await page.after(() => page.run().agent.send({ type: 'plan-needs-build', ...plan }))
  panel.askToUndo(0)
  await page.after(() => {
    void panel.undo()
    page.main.askModel(page.run())
  })
  expect(panel.get()).toMatchObject({ input: 'go\n\nand red', log: [], queued: [] })
})

test('when Studio cannot take the edits back, the chat stays', async () => {
  const { page, panel } = await startWithTurns({ go: 3 })
  const before = shown(panel)
  const error = 'stopped after 1 edit(s): the script has changed'
  page.main.answer({ 'agent:rollbackToRuns': () => ({ ok: false, rolledBack: 1, error }) })
  panel.askToUndoEdits()
  await page.after(panel.undo)
  expect(panel.get()).toMatchObject({ input: '', composerError: { raw: error } })
  expect(shown(panel)).toEqual(before)
})

test('a script that the user has changed since is named, and nothing is undone', async () => {
  const { page, panel, askedToUndo } = await startWithTurns({ go: 3 })
  const before = shown(panel)
  const error = 'Nothing was undone: Shop was changed since'
  page.main.answer({ 'agent:checkRollback': () => ({ ok: false, error }) })
  panel.askToUndoEdits()
  await page.after(panel.undo)
  expect(panel.get().composerError).toMatchObject({ friendly: error, action: 'none' })
  expect([askedToUndo(), shown(panel)]).toEqual([[], before])

  page.main.answer({ 'agent:checkRollback': () => ({ ok: true }) })
  panel.askToUndoEdits()
  await page.after(panel.undo)
  expect([panel.get().composerError, shown(panel)]).toEqual([undefined, []])
})

test('after a restart only the messages behind the last edit can be undone', async () => {
  const { page, panel, askedToUndo } = await startWithTurns({ first: 0, second: 1, third: 0 })
  page.main.answer({ 'agent:listUndoableRuns': () => [] })
  page.reload()
  const again = await page.open(panel.get().chatId)
  expect(again.get().log[again.firstUndoableIndex()]?.text).toBe('third')
  again.askToUndo(0)
  await page.after(again.undo)
  expect([askedToUndo(), shown(again)]).toEqual([[], shown(panel)])
})

test('what a turn did before and after it was cut off is undone or warned of together, also after a reload', async () => {
  const { page, panel, askedToUndo } = await startWithTurns({})
  await page.say(panel, 'go')
  const failed = page.run()
  await page.after(() => {
    page.main.applyEdit(failed)
    failed.agent.send(
      { type: 'tool-call', name: 'delete_instance', input: {}, toolUseId: 'done' },
      { type: 'tool-result', isError: false, preview: 'Deleted', toolUseId: 'done' },
      { type: 'tool-call', name: 'execute_luau', input: {}, toolUseId: 'rejected' },
      { type: 'tool-result', isError: true, preview: 'Rejected by user', toolUseId: 'rejected' },
      { type: 'tool-call', name: 'edit_script', input: {}, toolUseId: 'cut off' },
      { type: 'tool-result', isError: true, preview: 'Run stopped', outcomeUnknown: true, toolUseId: 'cut off' },
      { type: 'error', message: 'API Error: 500' },
    )
  })
  await page.after(panel.retry)
  const continued = page.run()
  await page.after(() => {
    page.main.applyEdit(continued)
    page.main.finish(continued)
  })
  page.reload()
  const again = await page.open(failed.chatId)
  expect(again.lastingChanges(again.get().log[0]?.id ?? '')).toEqual(['instance', 'script'])
  expect(again.pendingEdits()).toMatchObject([{ userIdx: 0 }, { userIdx: 0 }])
  again.askToUndoEdits()
  await page.after(again.undo)
  expect(shown(again)).toEqual([])
  expect(askedToUndo()).toEqual([[failed.runId, continued.runId]])
  // The agent is told what is still in the place, and what may be.
  expect(page.main.asked('chat:truncateFrom')).toMatchObject([
    { lasting: { left: ['delete_instance {} → Deleted'], unknown: ['edit_script {}'] } },
  ])
})

test('edits are kept once and for all, or each as it lands', async () => {
  const { page, panel } = await startWithTurns({ go: 2 })
  expect(panel.pendingEdits()).toMatchObject([{ added: 2, removed: 2, userIdx: 0 }, { added: 2 }])
  panel.keepEdits()
  expect(panel.pendingEdits()).toEqual([])
  expect(panel.get().autoKeepOfferOpen).toBe(true)
  page.reload()
  const again = await page.open(panel.get().chatId)
  expect(again.pendingEdits()).toEqual([])

  again.keepEdits()
  expect(again.get().autoKeepOfferOpen).toBe(false)
  writeAutoKeep(true)
  await page.wait(1000)
  await page.say(again, 'more')
  await page.after(() => page.main.applyEdit(page.run()))
  expect(again.pendingEdits()).toHaveLength(1)
  await page.after(() => page.main.finish(page.run()))
  expect(again.pendingEdits()).toEqual([])
})
