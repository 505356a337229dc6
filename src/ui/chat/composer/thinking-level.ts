import {
  REASONING_EFFORTS,
  type ReasoningEffort,
  readReasoningEffort,
  readThinkingEnabled,
  usePref,
  writeReasoningEffort,
  writeThinkingEnabled,
} from '../../base/prefs.ts'

export type ThinkingKey = 'off' | ReasoningEffort

const LABELS: Record<ThinkingKey, string> = { off: 'Off', low: 'Light', medium: 'Balanced', high: 'Deep' }

export const THINKING_LEVELS = (['off', ...REASONING_EFFORTS] as const).map((key) => ({ key, label: LABELS[key] }))

/** How long the model may think before it answers; one setting for all chats. */
export function useModelOptions() {
  const effort = usePref('reasoningEffort', readReasoningEffort)
  const isOn = usePref('thinkingEnabled', readThinkingEnabled)
  return {
    level: isOn ? effort : ('off' as const),
    /** Off keeps the effort for when thinking is turned on again elsewhere. */
    setLevel(key: ThinkingKey) {
      if (key !== 'off') writeReasoningEffort(key)
      writeThinkingEnabled(key !== 'off')
    },
  }
}
