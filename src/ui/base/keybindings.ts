import { readPrefRecord, writePref } from './prefs.ts'

/** The actions that have a shortcut of their own, in the order of the settings' list. */
export const KEYBINDING_META = [
  { id: 'newChat', label: 'New chat' },
  { id: 'toggleSidebar', label: 'Toggle sidebar' },
  { id: 'commandPalette', label: 'Command palette' },
  { id: 'modEnter', label: 'Approve / Send & new chat' },
  { id: 'rejectReview', label: 'Reject review' },
  { id: 'cycleRunMode', label: 'Toggle run mode' },
  { id: 'chatBack', label: 'Previous chat' },
  { id: 'chatForward', label: 'Next chat' },
  { id: 'findInChat', label: 'Find in chat' },
  { id: 'focusNeedsInput', label: 'Focus chat needing input' },
] as const

export type KeybindingId = (typeof KEYBINDING_META)[number]['id']

/** Each action's binding, such as "Mod+Shift+M": modifiers, then one key. */
export type Keybindings = Record<KeybindingId, string>

export const DEFAULT_KEYBINDINGS: Readonly<Keybindings> = {
  newChat: 'Mod+N',
  toggleSidebar: 'Mod+B',
  commandPalette: 'Mod+K',
  modEnter: 'Mod+Enter',
  rejectReview: 'Escape',
  cycleRunMode: 'Mod+Shift+M',
  chatBack: 'Mod+[',
  chatForward: 'Mod+]',
  findInChat: 'Mod+F',
  focusNeedsInput: 'Mod+Shift+A',
}

export function readKeybindings(): Keybindings {
  const stored = readPrefRecord('keybindings')
  const bindings = { ...DEFAULT_KEYBINDINGS }
  for (const { id } of KEYBINDING_META) {
    const binding = stored[id]
    if (typeof binding === 'string' && binding.trim()) bindings[id] = binding.trim()
  }
  return bindings
}

export const writeKeybindings = (bindings: Keybindings): void => writePref('keybindings', bindings)

export function resetKeybindings(): Keybindings {
  writeKeybindings(DEFAULT_KEYBINDINGS)
  return { ...DEFAULT_KEYBINDINGS }
}

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'keyCode' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey' | 'getModifierState'
>

/**
 * What the key is called in a shortcut. On a Cyrillic or Arabic layout, for example, that is the Latin letter at its
 * position, which the key code tells. AltGr types characters, so with it a key is what it writes.
 */
export function shortcutKey(event: KeyPress): string {
  const letter = String.fromCharCode(event.keyCode)
  const writesLatin = /^\p{Script=Latin}$/u.test(event.key)
  return /^[A-Z]$/.test(letter) && !writesLatin && !event.getModifierState('AltGraph') ? letter : event.key
}

const platform = () => window.tesselyn?.platform

/** "Mod" is the platform's command key: Command on macOS, Control on Windows. */
export function bindingModPressed(event: KeyPress): boolean {
  switch (platform()) {
    case 'darwin':
      return event.metaKey
    case 'win32':
      return event.ctrlKey
    default:
      return event.metaKey || event.ctrlKey
  }
}

export const isModOnly = (event: KeyPress): boolean => bindingModPressed(event) && !event.shiftKey && !event.altKey

// A plus sign at the end is the key itself, not a separator.
const partsOf = (binding: string): string[] => binding.split(/\+(?=.)/).map((part) => part.trim())

function wanted(binding: string) {
  const parts = partsOf(binding.toLowerCase())
  return {
    mod: parts.includes('mod'),
    shift: parts.includes('shift'),
    alt: parts.includes('alt') || parts.includes('option'),
    key: parts.at(-1) ?? '',
  }
}

const EVENT_KEYS: Record<string, string> = { esc: 'escape', ' ': 'space', spacebar: 'space' }

export function matchesBinding(event: KeyPress, binding: string): boolean {
  const { mod, shift, alt, key } = wanted(binding)
  if (bindingModPressed(event) !== mod || event.shiftKey !== shift || event.altKey !== alt) return false
  const names = [event.key, shortcutKey(event)].map((name) => name.toLowerCase())
  return key !== '' && names.some((name) => (EVENT_KEYS[name] ?? name) === key)
}

/** Without a command key the binding is a key that also writes text, such as "K". */
const writesText = (binding: string): boolean => {
  const { mod, alt } = wanted(binding)
  return !mod && !alt
}

/** With formatting or without, by the key of its own that Windows keyboards have, and as a Mac pastes plain text. */
const PASTE_BINDINGS = ['Mod+V', 'Mod+Shift+V', 'Shift+Insert', 'Mod+Shift+Alt+V']

export const pastes = (event: KeyPress): boolean => PASTE_BINDINGS.some((binding) => matchesBinding(event, binding))

/** A slider is no such field: no key writes into it. */
export const isEditable = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input:not([type="range"]), textarea, select'))

/** For shortcuts that hold in the whole window: a field keeps the keys that write into it, which is all but Escape. */
export const matchesWindowBinding = (event: KeyboardEvent, binding: string): boolean =>
  matchesBinding(event, binding) && !(writesText(binding) && event.key !== 'Escape' && isEditable(event.target))

/** An input method puts a word together: the key is its own. Some tell it only by the key's code. */
export const isComposing = ({ isComposing, keyCode }: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>): boolean =>
  isComposing || keyCode === 229

/** The binding that a key press records, or nothing while only modifiers are held. */
export function bindingFromEvent(event: KeyPress): string | undefined {
  const key = recordedKey(shortcutKey(event))
  if (!key) return undefined
  return [bindingModPressed(event) && 'Mod', event.shiftKey && 'Shift', event.altKey && 'Alt', key]
    .filter(Boolean)
    .join('+')
}

function recordedKey(key: string): string | undefined {
  if (key === 'Enter') return 'Enter'
  if (key === 'Escape' || key === 'Esc') return 'Escape'
  if (key === ' ') return 'Space'
  return key.length === 1 ? key.toUpperCase() : undefined
}

const named = (names: Record<string, string>) => {
  const table = new Map(Object.entries(names))
  return (part: string) => table.get(part.toLowerCase()) ?? (part.length === 1 ? part.toUpperCase() : part)
}

const EVERYWHERE = { escape: 'Esc', space: 'Space' }
const macName = named({ ...EVERYWHERE, mod: '⌘', shift: '⇧', alt: '⌥', enter: '↵' })
const otherName = named({ ...EVERYWHERE, mod: 'Ctrl', shift: 'Shift', alt: 'Alt', enter: 'Enter' })

/** One text a key cap. */
export const bindingParts = (binding: string): string[] =>
  partsOf(binding).map(platform() === 'darwin' ? macName : otherName)

export const bindingHint = (binding: string): string => bindingParts(binding).join(platform() === 'darwin' ? '' : '+')

/** A hint written as on a Mac, such as "⌘↵", as the user's own keyboard names it. */
export const shortcutHint = (hint: string): string => (platform() === 'darwin' ? hint : hint.replaceAll('⌘', 'Ctrl '))

const shellName = named({
  mod: 'CommandOrControl',
  shift: 'Shift',
  alt: 'Alt',
  enter: 'Return',
  escape: 'Escape',
  space: 'Space',
  '+': 'Plus',
})

export const toShellAccelerator = (binding: string): string => partsOf(binding).map(shellName).join('+')

/** Null for a key that writes text: held by Orvane, no other application could type it. */
export const globalAccelerator = (binding: string): string | null =>
  writesText(binding) ? null : toShellAccelerator(binding)
