import { setTimeout as sleep } from 'node:timers/promises'
import { z } from 'zod'
import type { Place } from '../place.ts'
import { tool } from './tool.ts'

/** Input goes to the running game, which only exists between Play and Stop. */
const inGame = { datamodel_type: z.literal('Client').optional() }

const KEY = z.enum(['keyDown', 'keyUp', 'keyPress', 'textInput', 'wait'])
const MOUSE = z.enum([
  'moveTo',
  'mouseButtonDown',
  'mouseButtonUp',
  'mouseButtonClick',
  'scrollUp',
  'scrollDown',
  'wait',
])

/** How long a key or button stays down when it is only tapped. */
const TAP_MS = 50

const press = (place: Place, input: object) => place.ask('input', input)

export const playTools = {
  start_stop_play: tool(
    'Starts or stops the game.',
    z.object({ is_start: z.boolean() }),
    async ({ is_start }, { place, form, faults }) => {
      if (faults.isPlayStuck || place.isStarting()) throw new Error("Start play hasn't finished yet")
      if (is_start && place.isStopping()) throw new Error("Stop play hasn't finished yet")
      // The reply comes before the game does.
      const changed = is_start ? place.start({ clearsConsole: form !== 'older' }) : place.stop()
      changed.catch((cause) => console.error('[studio] Play not changed', cause))
      return is_start ? 'Game Started' : 'Game Stopped'
    },
  ),

  character_navigation: tool(
    'Walks the character to an instance or a point.',
    z.object({
      ...inGame,
      instance_path: z.string().optional(),
      x: z.number().optional(),
      y: z.number().optional(),
      z: z.number().optional(),
      speed_multiplier: z.number().optional(),
    }),
    async ({ instance_path: path, x, y, z, speed_multiplier: speed = 1 }, { place }) => {
      const result = await place.wait('navigate', { path, x, y, z, speed })
      if (!result.ok) throw new Error(result.error)
      return result.text
    },
  ),

  user_keyboard_input: tool(
    'Presses keys in the running game.',
    z.object({
      ...inGame,
      actions: z.array(
        z.object({
          action: KEY,
          key_code: z.string().optional(),
          text_inputs: z.string().optional(),
          wait_time_ms: z.number().optional(),
        }),
      ),
    }),
    async ({ actions }, { place }) => {
      for (const { action, key_code: key, text_inputs: text, wait_time_ms = 0 } of actions) {
        if (action === 'wait') await sleep(wait_time_ms)
        else if (action === 'textInput') await press(place, { text })
        else {
          if (action !== 'keyUp') await press(place, { key, isDown: true })
          if (action === 'keyPress') await sleep(TAP_MS)
          if (action !== 'keyDown') await press(place, { key, isDown: false })
        }
      }
      return 'Success'
    },
  ),

  user_mouse_input: tool(
    'Moves and clicks the mouse in the running game.',
    z.object({
      ...inGame,
      actions: z.array(
        z.object({
          action: MOUSE,
          x: z.number().optional(),
          y: z.number().optional(),
          instance_path: z.string().optional(),
          mouse_button: z.enum(['left', 'right']).default('left'),
          wait_time_ms: z.number().optional(),
        }),
      ),
    }),
    async ({ actions }, { place }) => {
      for (const { action, x, y, instance_path: path, mouse_button, wait_time_ms = 0 } of actions) {
        const button = mouse_button === 'left' ? 'MouseButton1' : 'MouseButton2'
        if (action === 'wait') await sleep(wait_time_ms)
        if (x !== undefined || path) await press(place, { x, y, path })
        if (action === 'mouseButtonDown' || action === 'mouseButtonClick') {
          await press(place, { button, isDown: true })
        }
        if (action === 'mouseButtonClick') await sleep(TAP_MS)
        if (action === 'mouseButtonUp' || action === 'mouseButtonClick') await press(place, { button, isDown: false })
        if (action === 'scrollUp' || action === 'scrollDown')
          await press(place, { scroll: action === 'scrollUp' ? 1 : -1 })
      }
      return 'Success'
    },
  ),
}
