import { expect, test } from 'vitest'
import type { PendingReview } from '../../../shared/reviews.ts'
import * as answers from './activity.ts'
import { PICTURE } from './panel-fixture.ts'

const FREE: answers.ChatActivity = {
  isResumed: true,
  isInheriting: false,
  isLeaving: false,
  isSaving: false,
  connStatus: 'connected',
  isGated: false,
  sending: false,
  busy: false,
  isLive: false,
  isCutOff: false,
  mutating: false,
  queued: [],
}
const WORKING = { busy: true, isLive: true }
const card = (review: object) => ({ review: { toolUseID: 'call', review } as PendingReview })
const PLAN = card({ kind: 'plan' })

test.each<[string, Partial<answers.ChatActivity>, string]>([
  ['free', {}, 'isIdle isFree takesNextMessage canResumeTurn'],
  ['loading', { isResumed: false }, 'queuesMessages'],
  ['sending', { sending: true }, 'isAtWork hasMoreToSend'],
  ['working', WORKING, 'queuesMessages isTurnInProgress isAtWork hasMoreToSend'],
  [
    'asking in mid-work',
    { ...WORKING, ...card({ kind: 'questions' }) },
    'queuesMessages isTurnInProgress isAtWork hasMoreToSend',
  ],
  [
    'waiting with a change',
    { ...WORKING, ...card({ kind: 'edit', permission: 'edit' }) },
    'queuesMessages isAtWork hasMoreToSend',
  ],
  [
    'waiting with a plan',
    { isLive: true, ...PLAN, pendingPlanDraft: {} },
    'isIdle isFree isPlanPending canBuildPlan isAtWork hasMoreToSend',
  ],
  [
    'revising its plan',
    { ...WORKING, pendingPlanDraft: {} },
    'queuesMessages isTurnInProgress isPlanPending isAtWork hasMoreToSend',
  ],
  ['left with a revised plan', { pendingPlanDraft: {} }, 'isIdle isFree isPlanPending canBuildPlan'],
  ['taking an answer', { mutating: true }, 'isIdle queuesMessages isAtWork hasMoreToSend'],
  ['cut off', { isCutOff: true }, 'isIdle isFree queuesMessages canResumeTurn hasMoreToSend'],
  ['being deleted', { isLeaving: true }, 'isIdle isFree canResumeTurn'],
  ['saving', { isSaving: true }, 'isIdle isFree takesNextMessage canResumeTurn isAtWork hasMoreToSend'],
  [
    'left with a message',
    { queued: [{ attachments: [] }] },
    'isIdle isFree takesNextMessage canResumeTurn hasMoreToSend',
  ],
  [
    'left with a message for another place',
    { queued: [{ placeKey: 'place:1', attachments: [] }], placeKey: 'place:2' },
    'isIdle isFree takesNextMessage canResumeTurn holdsMessages',
  ],
  [
    'left with a message of an earlier page',
    { queued: [{ waitsForUser: true, attachments: [] }] },
    'isIdle isFree takesNextMessage canResumeTurn',
  ],
  [
    'left with a picture that waits for the user',
    { queued: [{ waitsForUser: true, attachments: [PICTURE] }] },
    'isIdle isFree takesNextMessage canResumeTurn holdsMessages',
  ],
  ['behind the sign-in', { isGated: true }, 'isIdle isFree canResumeTurn'],
])('a chat that is %s', (_, activity, expected) => {
  const holding = Object.entries(answers).flatMap(([name, holds]) => (holds({ ...FREE, ...activity }) ? name : []))
  expect(holding.sort()).toEqual(expected.split(' ').sort())
})
