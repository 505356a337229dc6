/*
 * Checks what the tracker tells a session by comparing the text of its reminders. Most cases start
 * from told, which commits a first set of facts for session s and then asks what a later turn
 * would add. The rest cover plan mode wording, a chat without a session, and the size limit on
 * skills.
 */
import { expect, test } from 'vitest'
import type { ChatKey } from '../keys.ts'
import { PLAN_MODE_LEFT_REMINDER, PLAN_MODE_OFF_REMINDER, PLAN_UNANSWERED_REMINDER } from './plan-messages.ts'
import { createTurnContextTracker, type TurnContextInput } from './turn-context.ts'

const chat = 'chat' as ChatKey
const FACTS: TurnContextInput = { studio: '<place>', notes: '<memory>', skills: [], planMode: '', resumed: false }
const doors = { name: 'doors', text: 'Hinges' }
const shop = { name: 'ui', layout: 'shop', text: 'Rows' }

/**
 * Spells out the wrapper and the introduction instead of importing them, so a change to that
 * wording fails here.
 */
const reminder = (...parts: string[]) =>
  `<system-reminder>
Current place context. It supersedes any earlier copy in this conversation and is not part of the user's request.

${parts.join('\n\n')}
</system-reminder>`

/** A chat whose session has been told the facts. */
function told(facts: Partial<TurnContextInput> = {}) {
  const context = createTurnContextTracker()
  const first = { ...FACTS, ...facts }
  context.prepare(chat, undefined, false, first).commit('s', first.skills, first.planMode)
  return {
    context,
    // Prepares but never commits, so each call is compared with the same first facts and one
    // expectation does not affect the next.
    next: (facts: Partial<TurnContextInput> = {}, { session = 's', rewinds = false } = {}) =>
      context.prepare(chat, session, rewinds, { ...first, ...facts, resumed: true }).reminder,
  }
}

test('a session is told only what it does not know yet', () => {
  const { next, context } = told({ skills: [doors, shop] })
  const ALL = 'Loaded skill bodies for this chat. Follow over generic taste; user instructions win.'
  const NEW =
    'Newly loaded skill bodies (earlier ones are above in this conversation). Follow over generic taste; user instructions win.'
  const everything = `

<place>

<memory>

<active_skills>
${ALL}

### doors
Hinges

### ui (layout: shop)
Rows
</active_skills>

${PLAN_MODE_OFF_REMINDER}

<continuity>`

  // Although resumed is true, a session that was told the facts gets no continuity block either.
  expect(next()).toBeUndefined()
  expect(next({ studio: '<other place>' })).toBe(reminder('<other place>'))
  // Emptied notes are a change too: the empty part still yields a reminder, which supersedes the
  // earlier copy.
  expect(next({ notes: '' })).toBe(reminder(''))
  expect(next({ planMode: '<plan>' })).toBe(reminder('<plan>'))
  // A skill with the same name and layout but another text counts as new; doors is unchanged and
  // is not repeated.
  expect(next({ skills: [doors, { ...shop, text: 'Grid' }] })).toBe(
    reminder(`<active_skills>\n${NEW}\n\n### ui (layout: shop)\nGrid\n</active_skills>`),
  )
  expect(next({ skills: [shop] })).toBe(
    reminder('<inactive_skills>\nNo longer active, ignore their earlier instructions: doors\n</inactive_skills>'),
  )
  expect(next({}, { session: 'other' })).toContain(everything)
  expect(next({}, { rewinds: true })).toContain(everything)
  // Has to come last, since it deletes the record that the expectations above rely on.
  context.reset(chat)
  expect(next()).toContain(everything)
})

const LEFT = { hasLeftPlanMode: true }
const UNANSWERED = { hasUnansweredPlan: true }

test.each([
  ['knows that it is on', '<plan>', {}, PLAN_MODE_OFF_REMINDER],
  ['knows that it is on, and the user has switched it off', '<plan>', LEFT, PLAN_MODE_LEFT_REMINDER],
  ['knows that it is off, and the user has tried the switch', '', LEFT, undefined],
  ['may have heard anything', undefined, {}, PLAN_MODE_OFF_REMINDER],
  ['may have heard anything, also of an earlier switch', undefined, LEFT, PLAN_MODE_OFF_REMINDER],
  ['may have heard anything, and got no answer to its plan', undefined, UNANSWERED, PLAN_UNANSWERED_REMINDER],
  ['may have heard anything, while plan mode is on', undefined, { planMode: '<plan>' }, '<plan>'],
])('what a session is told about plan mode that %s', (_, heard, facts, expected) => {
  const { next, context } = told({ planMode: heard })
  // With the record gone but session s still passed, what was heard is unknown, so even an empty
  // planMode counts as a difference.
  if (heard === undefined) context.reset(chat)
  const about = next({ planMode: '', ...facts })?.match(/<plan_mode>.*<\/plan_mode>|<plan>/s)?.[0]
  expect(about).toBe(expected)
})

test('a new session is not told that plan mode is off', () => {
  // Without a session id the tracker assumes that plan mode was heard as off, which equals the
  // empty planMode.
  expect(createTurnContextTracker().prepare(chat, undefined, false, FACTS).reminder).not.toContain('plan_mode')
})

test('the newest skills fit the budget, and the others are named as omitted', () => {
  const skill = (name: string, length: number) => ({ name, text: name.repeat(length) })
  const prepare = (skills: TurnContextInput['skills']) =>
    createTurnContextTracker().prepare(chat, undefined, false, { ...FACTS, skills })

  // Each body is 10,006 characters with its heading. All three joined make 30,022, over the limit
  // of 24,000; without the oldest it is 20,014, which fits.
  const three = prepare([skill('a', 10_000), skill('b', 10_000), skill('c', 10_000)])
  expect(three.omitted.map(({ name }) => name)).toEqual(['a'])
  expect(three.reminder).toContain('user instructions win.\n\n… 1 older skill(s) omitted (budget).\n\n### b\nbbb')

  // The last remaining skill is never omitted but cut. Its heading counts towards the 24,000
  // characters; the truncation mark comes on top.
  const one = prepare([skill('a', 30_000)])
  expect(one.omitted).toEqual([])
  expect(one.reminder?.match(/### a\na+\n…\[active_skills truncated\]/)?.[0]).toHaveLength(
    24_000 + '\n…[active_skills truncated]'.length,
  )
})
