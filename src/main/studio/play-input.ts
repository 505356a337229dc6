import { type Outcome, refuse } from '../../shared/outcome.ts'

/** One thing that the agent does as the player. */
export interface PlayInputStep {
  action: string
  /** Viewport pixels. */
  x?: number
  y?: number
  instance_path?: string
  mouse_button?: string
  key_code?: string
  text_inputs?: string
  wait_time_ms?: number
}

export type PlayInputKind = 'keyboard' | 'mouse'

const ACTIONS = {
  keyboard: ['keyDown', 'keyUp', 'keyPress', 'textInput', 'wait'],
  mouse: ['moveTo', 'mouseButtonDown', 'mouseButtonUp', 'mouseButtonClick', 'scrollUp', 'scrollDown', 'wait'],
}

/** What models write instead of an action's name. */
const ACTION_ALIASES = {
  keyboard: {
    keyPress: 'key press tap',
    keyDown: 'down hold',
    keyUp: 'up release',
    textInput: 'type text',
    wait: 'sleep delay',
  },
  mouse: {
    moveTo: 'move hover',
    mouseButtonClick: 'click',
    mouseButtonDown: 'down',
    mouseButtonUp: 'up',
    wait: 'sleep delay',
  },
}

/** The items of Enum.KeyCode that Studio can press. */
const KEY_CODES = `
  Backspace Tab Clear Return Pause Escape Space QuotedDouble Hash Dollar Percent Ampersand Quote LeftParenthesis
  RightParenthesis Asterisk Plus Comma Minus Period Slash Zero One Two Three Four Five Six Seven Eight Nine Colon
  Semicolon LessThan Equals GreaterThan Question At LeftBracket BackSlash RightBracket Caret Underscore Backquote
  A B C D E F G H I J K L M N O P Q R S T U V W X Y Z LeftCurly Pipe RightCurly Tilde Delete
  KeypadZero KeypadOne KeypadTwo KeypadThree KeypadFour KeypadFive KeypadSix KeypadSeven KeypadEight KeypadNine
  KeypadPeriod KeypadDivide KeypadMultiply KeypadMinus KeypadPlus KeypadEnter KeypadEquals
  Up Down Right Left Insert Home End PageUp PageDown F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 F11 F12
  NumLock CapsLock ScrollLock RightShift LeftShift RightControl LeftControl RightAlt LeftAlt RightMeta LeftMeta
  LeftSuper RightSuper Menu ButtonX ButtonY ButtonA ButtonB ButtonR1 ButtonL1 ButtonR2 ButtonL2 ButtonStart
  ButtonSelect DPadLeft DPadRight DPadUp DPadDown`
  .trim()
  .split(/\s+/)

const KEY_ALIASES = {
  LeftShift: 'shift lshift',
  RightShift: 'rshift',
  LeftControl: 'ctrl control lctrl leftctrl',
  RightControl: 'rctrl rightctrl',
  LeftAlt: 'alt lalt',
  RightAlt: 'ralt',
  Return: 'enter',
  Escape: 'esc',
  Space: 'spacebar',
  Delete: 'del',
  Up: 'arrowup uparrow',
  Down: 'arrowdown downarrow',
  Left: 'arrowleft leftarrow',
  Right: 'arrowright rightarrow',
  Zero: '0',
  One: '1',
  Two: '2',
  Three: '3',
  Four: '4',
  Five: '5',
  Six: '6',
  Seven: '7',
  Eight: '8',
  Nine: '9',
}

/** "Left Shift", "left_shift" and "LeftShift" are one name. */
const squash = (name: string) => name.replace(/[\s_.-]/g, '').toLowerCase()

const lookUp = (names: string[], aliases: Record<string, string>) =>
  new Map([
    ...Object.entries(aliases).flatMap(([name, words]) => words.split(' ').map((word) => [word, name] as const)),
    ...names.map((name) => [squash(name), name] as const),
  ])

const ACTION_BY_WORD = {
  keyboard: lookUp(ACTIONS.keyboard, ACTION_ALIASES.keyboard),
  mouse: lookUp(ACTIONS.mouse, ACTION_ALIASES.mouse),
}
const KEY_BY_SQUASHED = lookUp(KEY_CODES, KEY_ALIASES)

export const normalizeAction = (kind: PlayInputKind, action: string): string | undefined =>
  ACTION_BY_WORD[kind].get(squash(action))

export const normalizeKeyCode = (key: string): string | undefined =>
  KEY_BY_SQUASHED.get(squash(key.trim().replace(/^Enum\.KeyCode\./i, '')))

function normalizeStep(kind: PlayInputKind, written: PlayInputStep): Outcome<{ step: PlayInputStep }> {
  const action = normalizeAction(kind, written.action)
  if (!action) return refuse(`unknown ${kind} action "${written.action}". Use one of: ${ACTIONS[kind].join(', ')}.`)

  // Some models fill in a point also where it has no meaning.
  const hasPoint = kind === 'mouse' && action !== 'wait' && !written.instance_path
  const step = { ...written, action, ...(!hasPoint && { x: undefined, y: undefined }) }
  if (action.startsWith('key')) {
    if (!step.key_code) {
      return refuse(`${action} needs key_code (a Roblox KeyCode name like "F" or "LeftShift").`)
    }
    const key = normalizeKeyCode(step.key_code)
    if (!key) {
      return refuse(
        `unknown key_code "${step.key_code}". Use a Roblox Enum.KeyCode name, e.g. "F", "LeftShift", "Space", "Return", "One".`,
      )
    }
    step.key_code = key
  }
  if (action === 'textInput' && !step.text_inputs) return refuse('textInput needs text_inputs.')
  if (action === 'wait' && step.wait_time_ms === undefined) return refuse('wait needs wait_time_ms (0-10000).')
  if (action.startsWith('mouseButton')) step.mouse_button ??= 'left'
  return { ok: true, step }
}

/** The steps in Studio's own words, or what is wrong with the first bad one. */
export function normalizePlayInputSteps(
  kind: PlayInputKind,
  steps: PlayInputStep[],
): Outcome<{ steps: PlayInputStep[] }> {
  const normalized: PlayInputStep[] = []
  for (const [index, written] of steps.entries()) {
    const outcome = normalizeStep(kind, written)
    if (!outcome.ok) return refuse(`step ${index + 1}: ${outcome.error}`)
    normalized.push(outcome.step)
  }
  return { ok: true, steps: normalized }
}
