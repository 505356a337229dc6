/** The states of the dotted orb, each with its accessible name. */
export const LABELS = {
  working: 'Working…',
  searching: 'Searching…',
  solving: 'Solving…',
  listening: 'Listening…',
  connecting: 'Connecting…',
  weaving: 'Weaving…',
  composing: 'Composing…',
  breathing: 'Thinking…',
  shaping: 'Shaping…',
} as const

export type OrbState = keyof typeof LABELS

/** How long an outgoing state stays while the next one fades in. */
export const ORB_SWAP_MS = 280
