/*
 * Plays two runs in one chat through the bridge, with `say` as the page and `run()` as the agent,
 * and collects events as "runId type" lines. Then Studio goes offline, the page hears of it and a
 * third start is refused.
 */
import { expect, test, vi } from 'vitest'
import { sampleEdit } from '../demo/sample-edit.ts'
import { createTestBridge, DONE } from './bridge-fixture.ts'

test('a test plays the agent, the rest happens as in the application', async () => {
  const { tesselyn, run, asked, setStudio } = createTestBridge()
  const events: string[] = []
  tesselyn.onAgentEvent(({ runId, event }) => events.push(`${runId} ${event.type}`))
  const say = (runId: string) => tesselyn.run('Hello', 'm', 'agent', undefined, 'chat', undefined, false, runId)

  await say('first')
  const answered = run().ask('card', sampleEdit.review)
  expect(await tesselyn.getPendingReview('chat')).toMatchObject({ runId: 'first', toolUseID: 'card' })
  await tesselyn.rejectReview('card', 'Not this door')
  expect(await answered).toEqual({ isApproved: false, note: 'Not this door' })

  // Nobody answers this card. The second start in the same chat resolves it and stops the first
  // run, so both lines come before "second done".
  run().ask('card-2', sampleEdit.review)
  await say('second')
  run().send(DONE, { type: 'text-start' })
  expect(events).toEqual([
    'first review-requested',
    'first review-resolved',
    'first review-requested',
    'first review-resolved',
    'first stopped',
    'second done',
  ])
  expect(asked('agent:run')).toMatchObject([{ runId: 'first' }, { runId: 'second' }])

  const hear = vi.fn()
  tesselyn.onSnapshot(hear)
  setStudio({ connected: false, link: 'offline' })
  expect(hear.mock.calls).toMatchObject([[{ link: 'offline' }]])
  await expect(say('third')).rejects.toThrow('Studio is not connected')
})
