import { expect, test } from 'vitest'
import type { PendingReview, ReviewRecord } from '../../shared/reviews.ts'
import { confirmAction, isRejectable } from './shortcuts.ts'

const ask = (kind: ReviewRecord['kind']) => ({ review: { review: { kind } } as PendingReview })
const draft = { pendingPlanDraft: { summary: 'Doors', description: '', body: '', steps: [] } }
const idle = { review: undefined, input: '', busy: false }

test.each([
  ['a change', ask('edit'), 'approve', true],
  ['a change, while the composer holds a note', { ...ask('edit'), input: 'Wait' }, 'hold', true],
  ['an asset', ask('asset-pick'), 'approve', true],
  ['plan mode', { ...ask('plan-mode'), input: 'Wait' }, 'approve', true],
  ['a plan', ask('plan'), 'build', false],
  ['a plan, while the composer holds a change request', { ...ask('plan'), input: 'Wait' }, 'hold', false],
  ['a plan that no run waits for', draft, 'build', false],
  ['such a plan, while the composer holds a change request', { ...draft, input: 'Wait' }, 'hold', false],
  ['nothing', {}, undefined, false],
  ['nothing, with a message written', { input: 'Hello' }, 'send', false],
  ['nothing, with a message written during a run', { input: 'Hello', busy: true }, undefined, false],
])('the keys for yes and no, with %s to answer', (_, waiting, yes, no) => {
  const state = { ...idle, ...waiting }
  expect([confirmAction(state, false), isRejectable(state, false)]).toEqual([yes, no])
})

test('a key that is pressed while writing answers no card, but still sends', () => {
  expect(confirmAction({ ...idle, ...ask('edit') }, true)).toBeUndefined()
  expect(isRejectable(ask('edit'), true)).toBe(false)
  expect(confirmAction({ ...idle, input: 'Hello' }, true)).toBe('send')
})
