import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AgentEvent } from '../../../shared/agent-events.ts'
import { SETTINGS_FORBID_MODEL, SETTINGS_SHARE_CHAT } from '../../../shared/run-failures.ts'
import { outcomeOf } from '../../transcript/call-outcome.ts'
import type { ChatController } from './controller.ts'
import { chatOf, shown, startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

const outcomes = (panel: ChatController) =>
  panel.get().log.flatMap((row) => (row.kind === 'tool-result' ? outcomeOf(row) : []))

test('calls that a crash left without a result are not done, and are no edits', async () => {
  const callOf = (text: string) => ({ role: 'tool-call', text, toolUseId: text })
  const page = startPage({ chats: [chatOf({ runId: 'run' }, callOf('script_read'), callOf('edit_script'))] })
  const panel = await page.open('chat')
  await page.say(panel, 'go on')
  await page.after(() => page.main.finish(page.run()))
  expect(outcomes(panel)).toEqual(['never-run', 'unknown'])
  expect(panel.pendingEdits()).toEqual([])
})

test('a failed turn keeps a line that says so, after the next message and after a reload', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'go')
  await page.after(() => page.run().agent.send({ type: 'error', message: 'Boom' }))
  await page.say(panel, 'again')
  const rows = ['user: go', expect.stringMatching(/^system: Failed: \w/), 'user: again']
  expect(shown(panel)).toEqual(rows)
  page.reload()
  expect(shown(await page.open(panel.get().chatId))).toEqual(shown(panel))
})

test.each<AgentEvent>([
  { type: 'stopped', chainUuid: 'end' },
  { type: 'error', message: 'Boom', chainUuid: 'end' },
])('after an undo and a reload the agent goes on from a turn that ended with "$type"', async (end) => {
  const page = startPage()
  const panel = await page.open()
  for (const text of ['kept', 'undone']) {
    await page.say(panel, text)
    await page.after(() => {
      const ending = text === 'kept' ? end : ({ type: 'stopped', chainUuid: 'later' } as const)
      page.run().agent.send({ type: 'session', sessionId: 's' }, { type: 'assistant-text', text: 'Hm' }, ending)
    })
  }
  panel.askToUndo(panel.get().log.findIndex(({ text }) => text === 'undone'))
  await page.after(panel.undo)
  page.reload()
  await page.say(await page.open(panel.get().chatId), 'next')
  expect(page.run()).toMatchObject({ sessionId: 's', resumeAt: 'end' })
})

test.each([
  [SETTINGS_FORBID_MODEL, 's'],
  [SETTINGS_SHARE_CHAT, 's'],
  ['Claude Code process exited with code 1\nYou cannot use … when an enterprise MCP config is present', 's'],
  ['Claude Code native binary not found at /opt/claude.', 's'],
  ['Claude Code process exited with code 1', undefined],
])(
  'after a run that failed with "%s" before its session was open, the next one has session %s',
  async (reason, sessionId) => {
    const page = startPage({ chats: [{ ...chatOf({ runId: 'run' }), agentSessionId: 's' }] })
    const panel = await page.open('chat')
    await page.say(panel, 'go')
    await page.after(() => page.run().agent.send({ type: 'error', message: `agent query failed: ${reason}` }))
    await page.say(panel, 'go on')
    expect(page.run().sessionId).toBe(sessionId)
  },
)

test('a message that the agent reads while it is being stopped stays in the chat and does not come back', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'go')
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Working' }))
  await page.say(panel, 'and red')
  await page.after(() => {
    void panel.stop()
    page.main.askModel(page.run())
  })
  expect(panel.get().input).toBe('')
  expect(shown(panel).slice(-2)).toEqual(['user: and red', 'system: Stopped'])
})
