/*
 * Holds the autonomy and appearance options of the set-up, together with the words shown for each.
 */
import type { Appearance } from '../base/appearance.ts'

/** How much the agent may do without asking; each id is a run mode. */
export const AUTONOMY_CHOICES = [
  { id: 'ask', title: 'Ask first', line: 'You approve every change', reply: "I'll ask before every change." },
  {
    id: 'edits',
    title: 'Accept edits',
    line: 'Script edits apply on their own, you approve the rest',
    reply: "Script edits go straight in. I'll ask before running commands.",
  },
  {
    id: 'all',
    title: 'Autopilot',
    line: 'Everything applies on its own, you review afterward',
    reply: "I'll build, and you review after.",
  },
] as const

/**
 * Taken from the list above, whose `as const` keeps the ids literal: 'ask' | 'edits' | 'all'. A
 * new entry widens this type by itself.
 */
export type Autonomy = (typeof AUTONOMY_CHOICES)[number]['id']

export const RECOMMENDED_AUTONOMY: Autonomy = 'edits'

export const APPEARANCES: readonly { value: Appearance; label: string }[] = [
  { value: 'system', label: 'Auto' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
]
