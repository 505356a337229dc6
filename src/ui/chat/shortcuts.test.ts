import { expect, test } from 'vitest'
import type { PendingReview, ReviewRecord } from '../../shared/reviews.ts'
import { confirmAction, rejectAction } from './shortcuts.ts'

const ask = (kind: ReviewRecord['kind']) => ({ review: { review: { kind } } as PendingReview })
const draft = { pendingPlanDraft: { summary: 'Doors', description: '', body: '', steps: [] } }
const idle = { review: undefined, input: '', busy: false }

test.each([
  ['a change', ask('edit'), 'approve', 'reject'],
  ['a change, while the composer holds a note', { ...ask('edit'), input: 'Wait' }, 'hold', 'reject'],
  ['an asset', ask('asset-pick'), 'approve', 'reject'],
  ['plan mode', { ...ask('plan-mode'), input: 'Wait' }, 'approve', 'stay'],
  ['a plan', { ...ask('plan'), input: 'Wait' }, 'build', undefined],
  ['a plan that no run waits for', draft, 'build', undefined],
  ['nothing', {}, undefined, undefined],
  ['nothing, with a message written', { input: 'Hello' }, 'send', undefined],
  ['nothing, with a message written during a run', { input: 'Hello', busy: true }, undefined, undefined],
])('the keys for yes and no, with %s to answer', (_, waiting, yes, no) => {
  const state = { ...idle, ...waiting }
  expect([confirmAction(state, false), rejectAction(state, false)]).toEqual([yes, no])
})

test('a key that is pressed while writing answers no card, but still sends', () => {
  expect(confirmAction({ ...idle, ...ask('edit') }, true)).toBeUndefined()
  expect(rejectAction(ask('edit'), true)).toBeUndefined()
  expect(confirmAction({ ...idle, input: 'Hello' }, true)).toBe('send')
})
