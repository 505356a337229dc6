import { useRef, useSyncExternalStore } from 'react'
import { fieldsOf } from '../../shared/outside-data.ts'

const PREFIX = 'tesselyn.'
export const PREF_CHANGE_EVENT = 'tesselyn-pref'

declare global {
  interface WindowEventMap {
    [PREF_CHANGE_EVENT]: CustomEvent<{ key?: string } | null>
  }
}

/** The stored text, or null when there is none or the storage cannot be read. */
function readPrefText(key: string): string | null {
  try {
    return localStorage.getItem(PREFIX + key)
  } catch {
    return null
  }
}

/** The stored value, unchecked. */
export function readPref<Value>(key: string, fallback: Value): Value {
  const text = readPrefText(key)
  if (text === null) return fallback
  try {
    return JSON.parse(text)
  } catch {
    return fallback
  }
}

/** Listeners have read the new value when this returns. What the storage refuses is dropped without a word. */
export function writePref(key: string, value: unknown): void {
  try {
    const text = JSON.stringify(value)
    if (text === undefined) return
    localStorage.setItem(PREFIX + key, text)
  } catch {
    return
  }
  window.dispatchEvent(new CustomEvent(PREF_CHANGE_EVENT, { detail: { key } }))
}

/** A preference that is one plain value: anything of another kind stored in its place reads as the fallback. */
export function readPlainPref<Value extends string | number | boolean>(key: string, fallback: Value): Value {
  const stored = readPref<unknown>(key, fallback)
  return typeof stored === typeof fallback ? (stored as Value) : fallback
}

/** A preference that is a record: anything else stored in its place reads as an empty one. */
export function readPrefRecord(key: string): Record<string, unknown> {
  const stored = readPref<unknown>(key, {})
  return fieldsOf(stored)
}

/** Calls `tell` when this preference changes, and when the change event names none. */
export function onPrefChange(key: string, tell: () => void): () => void {
  const listen = ({ detail }: WindowEventMap[typeof PREF_CHANGE_EVENT]) => {
    if (!detail?.key || detail.key === key) tell()
  }
  window.addEventListener(PREF_CHANGE_EVENT, listen)
  return () => window.removeEventListener(PREF_CHANGE_EVENT, listen)
}

/** The preference as its reader gives it, read anew only when its stored text changed. */
export function usePref<Value>(key: string, read: () => Value): Value {
  const text = useSyncExternalStore(
    (tell) => onPrefChange(key, tell),
    () => readPrefText(key),
  )
  const last = useRef<{ key: string; text: string | null; value: Value }>(undefined)
  if (last.current?.key !== key || last.current.text !== text) last.current = { key, text, value: read() }
  return last.current.value
}

const booleanPref = (key: string) => ({
  read: () => readPref<unknown>(key, false) === true,
  write: (value: boolean) => writePref(key, value),
})

export const { read: readReviewPermissionHintSeen, write: writeReviewPermissionHintSeen } =
  booleanPref('reviewPermissionHintSeen')
export const { read: readHideWelcomeName, write: writeHideWelcomeName } = booleanPref('hideWelcomeName')
export const { read: readAllowSendWithoutStudio, write: writeAllowSendWithoutStudio } =
  booleanPref('allowSendWithoutStudio')
export const { read: readAutoKeep, write: writeAutoKeep } = booleanPref('autoKeepEdits')
export const readAutoKeepOffered = booleanPref('autoKeepOffered').read
export const writeAutoKeepOffered = () => writePref('autoKeepOffered', true)

export const readThinkingEnabled = () => readPref<unknown>('thinkingEnabled', true) !== false
export const writeThinkingEnabled = (enabled: boolean) => writePref('thinkingEnabled', enabled)

export const REASONING_EFFORTS = ['low', 'medium', 'high'] as const
export type ReasoningEffort = (typeof REASONING_EFFORTS)[number]
export const DEFAULT_REASONING_EFFORT: ReasoningEffort = 'medium'

export const parseReasoningEffort = (raw: unknown): ReasoningEffort =>
  REASONING_EFFORTS.find((effort) => effort === raw) ?? DEFAULT_REASONING_EFFORT

export const readReasoningEffort = () => parseReasoningEffort(readPref<unknown>('reasoningEffort', undefined))
export const writeReasoningEffort = (effort: ReasoningEffort) => writePref('reasoningEffort', effort)
/** True once an effort was ever chosen, whatever is stored. */
export const reasoningEffortPrefIsSet = () => readPrefText('reasoningEffort') !== null
