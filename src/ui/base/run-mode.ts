/*
 * Translates between the stored permissions, the run mode they amount to and the two-way policy.
 * `RunModeState` is what gets stored; mode and policy are derived from it, so they cannot disagree
 * with it. The default for new chats is kept as a preference and checked again whenever it is
 * read.
 */
import type { PermissionKind } from '../../shared/reviews.ts'
import { readPrefRecord, writePref } from './prefs.ts'

/** What the agent may do without asking. */
export interface RunModeState {
  kinds: PermissionKind[]
  /** Everything is allowed. `kinds` then holds all three kinds. */
  allowAll: boolean
}

/**
 * 'custom' stands for any set of kinds that the other modes do not describe, such as commands
 * alone.
 */
export type RunMode = 'ask' | 'edits' | 'all' | 'custom'
export type PermissionPolicy = 'run-everything' | 'allowlist'

/**
 * The order here is also the order in which `readDefaultRunModeState` returns the kinds.
 */
export const PERMISSION_KINDS: readonly PermissionKind[] = ['edit', 'execute', 'asset']

const KIND_LABELS: Record<PermissionKind, string> = { edit: 'Edits', execute: 'Commands', asset: 'Assets' }
export const permissionLabel = (kind: PermissionKind): string => KIND_LABELS[kind]

/** Shown under the permission switches, and on the card that asks before Python runs. */
export const PYTHON_NOTE =
  'Python in Blender reaches your computer. Each chat asks until you approve a call, even under “Run everything”. Later calls count as commands.'

export function runModeOf({ kinds, allowAll }: RunModeState): RunMode {
  // Comes first because `kinds` is full in this state and would otherwise read as 'custom'.
  if (allowAll) return 'all'
  if (kinds.length === 0) return 'ask'
  return kinds.length === 1 && kinds[0] === 'edit' ? 'edits' : 'custom'
}

/**
 * 'custom' is left out because the mode alone does not tell which kinds it allows.
 */
export function runModeState(mode: Exclude<RunMode, 'custom'>): RunModeState {
  switch (mode) {
    case 'ask':
      return { kinds: [], allowAll: false }
    case 'edits':
      return { kinds: ['edit'], allowAll: false }
    case 'all':
      // A copy, so that a caller who changes its list does not change the shared constant.
      return { kinds: [...PERMISSION_KINDS], allowAll: true }
  }
}

/**
 * A switch between two ends: 'edits' and 'custom' also go to 'all', and the next step leads to
 * 'ask', not back to them.
 */
export const nextRunMode = (mode: RunMode): 'ask' | 'all' => (mode === 'all' ? 'ask' : 'all')

export const permissionPolicyOf = (mode: RunMode): PermissionPolicy => (mode === 'all' ? 'run-everything' : 'allowlist')
export const permissionPolicyOfState = (state: RunModeState): PermissionPolicy => permissionPolicyOf(runModeOf(state))
export const permissionPolicyLabel = (policy: PermissionPolicy): string =>
  policy === 'run-everything' ? 'Run everything' : 'Allowlist'

/** After "Run everything" is left, the user is asked about everything again. */
export function permissionPolicyState(policy: PermissionPolicy, current?: RunModeState): RunModeState {
  if (policy === 'run-everything') return runModeState('all')
  // An allowlist already in use keeps its kinds. Coming from `allowAll`, or with no state at all,
  // it starts empty.
  return current && !current.allowAll ? { kinds: current.kinds, allowAll: false } : runModeState('ask')
}

/** The state in which new chats start. */
export function readDefaultRunModeState(): RunModeState {
  const { kinds, allowAll } = readPrefRecord('defaultRunMode')
  if (allowAll === true) return runModeState('all')
  // Filtering the known kinds instead of the stored ones drops unknown entries and duplicates:
  // ["asset","edit","edit"] gives edit, asset. Anything that is not an array gives none.
  return { kinds: PERMISSION_KINDS.filter((kind) => Array.isArray(kinds) && kinds.includes(kind)), allowAll: false }
}

export const writeDefaultRunModeState = (state: RunModeState): void => writePref('defaultRunMode', state)
