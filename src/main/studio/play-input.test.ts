import { expect, test } from 'vitest'
import { normalizePlayInputSteps, type PlayInputKind, type PlayInputStep } from './play-input.ts'

test.each<[PlayInputKind, PlayInputStep, PlayInputStep]>([
  [
    'keyboard',
    { action: 'Key Press', key_code: 'Enum.KeyCode.LeftShift' },
    { action: 'keyPress', key_code: 'LeftShift' },
  ],
  ['keyboard', { action: 'tap', key_code: '1' }, { action: 'keyPress', key_code: 'One' }],
  ['keyboard', { action: 'down', key_code: 'Arrow-Up' }, { action: 'keyDown', key_code: 'Up' }],
  ['keyboard', { action: 'key_up', key_code: 'ctrl' }, { action: 'keyUp', key_code: 'LeftControl' }],
  [
    'keyboard',
    { action: 'wait', wait_time_ms: 0, key_code: 'any' },
    { action: 'wait', wait_time_ms: 0, key_code: 'any' },
  ],
  ['mouse', { action: 'down', x: 1, y: 2 }, { action: 'mouseButtonDown', x: 1, y: 2, mouse_button: 'left' }],
  ['mouse', { action: 'hover', x: 1, y: 2 }, { action: 'moveTo', x: 1, y: 2 }],
  ['mouse', { action: 'wait', wait_time_ms: 1, x: 0, y: 0 }, { action: 'wait', wait_time_ms: 1 }],
  ['keyboard', { action: 'type', text_inputs: 'a', x: 0, y: 0 }, { action: 'textInput', text_inputs: 'a' }],
])('on the %s, %j becomes %j', (kind, written, step) => {
  expect(normalizePlayInputSteps(kind, [written])).toEqual({ ok: true, steps: [step] })
})

test.each<[PlayInputKind, PlayInputStep, string]>([
  ['mouse', { action: 'type' }, 'unknown mouse action "type". Use one of: moveTo, mouseButtonDown, mouseButtonUp'],
  ['keyboard', { action: 'press', key_code: '' }, 'keyPress needs key_code'],
  ['keyboard', { action: 'press', key_code: 'F13' }, 'unknown key_code "F13"'],
  ['keyboard', { action: 'type' }, 'textInput needs text_inputs.'],
  ['mouse', { action: 'sleep' }, 'wait needs wait_time_ms'],
])('on the %s, %j is refused', (kind, step, error) => {
  const steps = [{ action: 'wait', wait_time_ms: 1 }, step]
  expect(normalizePlayInputSteps(kind, steps)).toEqual({
    ok: false,
    error: expect.stringContaining(`step 2: ${error}`),
  })
})
