import { expect, test } from 'vitest'
import { parseSuggestNextStepsInput } from './next-steps.ts'

const step = { title: '🚀 Ship it', description: '✨🧑‍💻 Publish 2 places' }

test('next steps lose the emoji in front of them', () => {
  expect(parseSuggestNextStepsInput({ tasks: [step, ' ⚔️ Add 3 swords', '🎉🎉'] })).toEqual({
    ok: true,
    value: {
      tasks: [
        { title: 'Ship it', description: 'Publish 2 places' },
        { title: 'Add 3 swords', description: '' },
        { title: '🎉🎉', description: '' },
      ],
    },
  })
})

test.each([
  ['one', 'tasks must be an array of {title, description} objects'],
  [[step, step], 'tasks must contain 3–5 items'],
  [[step, step, ' '], 'tasks[2] must be a non-empty string'],
  [[step, 4, step], 'tasks[1] must be {title, description}'],
  [[{ description: 'x' }, step, step], 'tasks[0].title must be a non-empty string'],
  [[{ title: 'x' }, step, step], 'tasks[0].description must be a non-empty string'],
])('the tasks %j are refused', (tasks, error) => {
  expect(parseSuggestNextStepsInput({ tasks })).toEqual({ ok: false, error })
})
