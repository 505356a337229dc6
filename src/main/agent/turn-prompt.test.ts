import { expect, test } from 'vitest'
import { createPrompts } from '../prompts/prompts.ts'
import { createSkillLibrary } from '../prompts/skill-library.ts'
import { userControl } from './control-fixture.ts'
import { createTurnPrompt } from './turn-prompt.ts'

test('a skill for which a new session had no room can be loaded again', async () => {
  const control = await userControl()
  const run = control.startRun('chat')
  const prompts = createPrompts(createSkillLibrary())
  const load = (name: string) => prompts.skills.activate(run.chatKey, name, undefined, name.repeat(15_000))
  load('a')
  load('b')

  createTurnPrompt({ ...control, run, prompts, task: 'Go on', rewinds: false, facts: { studio: '', notes: '' } })
  expect(load('b').first).toBe(false)
  expect(load('a').first).toBe(true)
})
