import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chatOf, shown, startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

test('words that stream in change nothing but the live text, however long the chat is', async () => {
  const rows = Array.from({ length: 5000 }, (_, i) => ({ role: i % 2 ? 'assistant' : 'user', text: `${i}` }) as const)
  const page = startPage({ chats: [chatOf(...rows)] })
  const panel = await page.open('chat')
  await page.say(panel, 'go')
  const write = (text: string) => page.after(() => page.run().agent.send({ type: 'text-delta', text }))
  await write('0')
  await page.wait(16)

  const before = panel.get()
  const changed = vi.fn()
  panel.subscribe(changed)
  for (let i = 1; i < 200; i += 1) await write(` ${i}`)
  await page.wait(16)
  expect(panel.live.getText()).toMatch(/^0 1 .* 199$/)
  expect(changed).not.toHaveBeenCalled()
  expect(panel.get()).toBe(before)

  // Nor does a row touch the others.
  await page.after(() => page.run().agent.send({ type: 'assistant-text', text: 'Done' }))
  expect(
    panel
      .get()
      .log.slice(0, -1)
      .every((row, i) => row === before.log[i]),
  ).toBe(true)
})

test('what a subagent says leaves alone what the agent is writing', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'go')
  const subagent = { parentToolUseId: 't' }
  await page.after(() =>
    page
      .run()
      .agent.send(
        { type: 'tool-call', name: 'Agent', input: {}, toolUseId: 't' },
        { type: 'thinking-start' },
        { type: 'thinking-delta', text: 'A do' },
        { type: 'thinking', text: 'Help', durationMs: 0, ...subagent },
        { type: 'assistant-text', text: 'I look', ...subagent },
        { type: 'tool-call', name: 'mcp__orvane__glob', input: {}, toolUseId: 'u', ...subagent },
        { type: 'thinking-delta', text: 'or' },
      ),
  )
  await page.after(panel.stop)
  const rows = shown(panel).filter((row) => !row.startsWith('tool'))
  expect(rows).toEqual(['user: go', 'thinking: Help', 'assistant: I look', 'thinking: A door', 'system: Stopped'])
})
