/*
 * Checks what a turn prompt leaves out because the chat was told it before, and what it brings
 * back for a new or forgotten session.
 */
import { expect, test } from 'vitest'
import { createPrompts } from '../prompts/prompts.ts'
import { createSkillLibrary } from '../prompts/skill-library.ts'
import { userControl } from './control-fixture.ts'
import { createTurnPrompt } from './turn-prompt.ts'

test('a skill for which a new session had no room can be loaded again', async () => {
  const control = await userControl()
  const run = control.startRun('chat')
  const prompts = createPrompts(createSkillLibrary())
  // The last argument is 15,000 characters long for a one-letter name, so both skills together
  // come to 30,000.
  const load = (name: string) => prompts.skills.activate(run.chatKey, name, undefined, name.repeat(15_000))
  load('a')
  load('b')

  createTurnPrompt({ ...control, run, prompts, task: 'Go on', rewinds: false, facts: { studio: '', notes: '' } })
  // The prompt above had no session id. Of the two skills, b still counts as loaded, while a was
  // dropped and loads as new.
  expect(load('b').first).toBe(false)
  expect(load('a').first).toBe(true)
})

test('after its session was summed up, a chat is told everything anew', async () => {
  const control = await userControl()
  const run = control.startRun('chat')
  const prompts = createPrompts(createSkillLibrary())
  const goOn = () => {
    const facts = { studio: 'A shop', notes: '' }
    const turn = createTurnPrompt({ ...control, run, prompts, task: 'Go on', sessionId: 's', rewinds: false, facts })
    return { ...turn, text: String(turn.message().message.content) }
  }
  goOn().commit('s')
  const second = goOn()
  expect(second.text).toBe('Go on')
  second.commit('s')
  second.forget()
  // This commit carries no session id, so the next prompt holds the facts again.
  second.commit()
  expect(goOn().text).toMatch(/A shop.*Go on$/s)
})
