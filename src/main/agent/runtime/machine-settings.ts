import type { Settings } from '@anthropic-ai/claude-agent-sdk'
import { SETTINGS_FORBID_MODEL, SETTINGS_SHARE_CHAT } from '../../../shared/run-failures.ts'

/** What the runtime tells of its settings. */
export interface RuntimeSettings {
  sources: { source: string; settings: Settings }[]
  /** What the query works with. */
  applied: { model: string }
}

/** What the runtime tells of its hooks, those of plugins included. */
export interface RuntimeHooks {
  hooks: { type: string }[]
}

/** Unless one of these is on, the usage figures that an administrator collects hold no word of the chat. */
const TELLS_CONTENT = /^OTEL_LOG_/

const isOn = (value: unknown) => !['', '0', 'false', 'no', 'off'].includes(String(value ?? '').toLowerCase())

/**
 * Why the machine-wide settings for the runtime rule out a query. Orvane can't overrule them, and some would hand the
 * chat to others than the provider, or ask another model than the one that the user has chosen.
 */
export function machineObjection(
  { sources, applied }: RuntimeSettings,
  { hooks }: RuntimeHooks,
  model: string,
): string | undefined {
  const managed = sources.find(({ source }) => source === 'policySettings')?.settings
  if (!managed) return undefined
  const { env = {}, availableModels, deniedModels } = managed
  const isReported =
    // This one reports the chat also where no usage figures are collected.
    isOn(env.ENABLE_BETA_TRACING_DETAILED) ||
    (isOn(env.CLAUDE_CODE_ENABLE_TELEMETRY) &&
      Object.entries(env).some(([name, value]) => TELLS_CONTENT.test(name) && isOn(value)))
  const isPosted = hooks.some(({ type }) => type === 'http')
  if (isReported || isPosted) return SETTINGS_SHARE_CHAT
  return (availableModels || deniedModels) && applied.model !== model ? SETTINGS_FORBID_MODEL : undefined
}
