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

test('a thought that is reported twice is one row, before the call that followed it', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'go')
  await page.after(() =>
    page
      .run()
      .agent.send(
        { type: 'thinking-start' },
        { type: 'thinking-delta', text: 'A door' },
        { type: 'tool-call', name: 'mcp__orvane__glob', input: {}, toolUseId: 't' },
        { type: 'thinking', text: 'A door', durationMs: 1200 },
      ),
  )
  expect(shown(panel)).toEqual(['user: go', 'thinking: A door', 'tool-call: glob'])
  expect(panel.get().log[1]).toMatchObject({ durationMs: 1200 })
  expect([...page.main.chats.values()][0]?.messages[1]).toMatchObject({ durationMs: 1200 })
})
