import { isFiniteNumber } from '../../../shared/outside-data.ts'
import { isContentLikeString } from './redaction.ts'

interface ValueOfType {
  string: string
  number: number
  boolean: boolean
  hash_hex: string | null
}
type PropertyType = keyof ValueOfType
type Schema = Record<string, PropertyType>

const COMMON_PROPERTY_SCHEMA: Schema = {
  app_version: 'string',
  config_version: 'string',
  prompt_version: 'string',
  environment: 'string',
}

/** Every event with all that it may carry. The run summary has no property for a prompt, an output or a state. */
const EVENT_PROPERTY_SCHEMA = {
  app_launched: { platform: 'string' },
  signed_in: {},
  signed_out: {},
  studio_connected: { project_hash: 'hash_hex' },
  first_run_completed: {},
  update_applied: { tier: 'string' },
  update_reverted: { tier: 'string' },
  chat_created: {},
  onboarding_started: {},
  onboarding_step_completed: { step: 'string' },
  onboarding_skipped: {},
  onboarding_completed: {},
  studio_connect_failed: { reason: 'string' },
  run_started: { mode: 'string', model: 'string', has_images: 'boolean' },
  run_finished: {
    outcome: 'string',
    duration_ms: 'number',
    turns: 'number',
    tool_count: 'number',
    had_edit: 'boolean',
    had_execute: 'boolean',
    had_playtest: 'boolean',
    had_ui: 'boolean',
    had_subagent: 'boolean',
    review_reject_count: 'number',
    error_kind: 'string',
  },
  review_requested: { kind: 'string' },
  review_resolved: { kind: 'string', outcome: 'string' },
  skill_activated: { skill_id: 'string' },
  playtest_started: {},
  playtest_stopped: {},
  permission_policy_changed: { policy: 'string' },
  $ai_generation: {
    $ai_trace_id: 'string',
    $ai_session_id: 'hash_hex',
    $ai_span_name: 'string',
    $ai_model: 'string',
    $ai_provider: 'string',
    $ai_input_tokens: 'number',
    $ai_output_tokens: 'number',
    $ai_cache_read_input_tokens: 'number',
    $ai_cache_creation_input_tokens: 'number',
    $ai_total_cost_usd: 'number',
    $ai_latency: 'number',
    $ai_is_error: 'boolean',
  },
} as const satisfies Record<string, Schema>

type Registry = typeof EVENT_PROPERTY_SCHEMA
export type EventName = keyof Registry
export type PropertiesOf<Event extends EventName> = {
  [Name in keyof Registry[Event]]?: ValueOfType[Registry[Event][Name] & PropertyType]
}

function validate(type: PropertyType, value: unknown): boolean {
  switch (type) {
    case 'string':
      return typeof value === 'string' && !isContentLikeString(value)
    case 'number':
      return isFiniteNumber(value)
    case 'boolean':
      return typeof value === 'boolean'
    case 'hash_hex':
      return typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)
  }
}

/** The properties that are registered for the event and have their type. All others are dropped. */
export function sanitize(event: EventName, properties: object): Record<string, unknown> {
  const types = new Map(Object.entries<PropertyType>({ ...COMMON_PROPERTY_SCHEMA, ...EVENT_PROPERTY_SCHEMA[event] }))
  const passes = ([name, value]: [string, unknown]) => {
    const type = types.get(name)
    return type !== undefined && validate(type, value)
  }
  return Object.fromEntries(Object.entries(properties).filter(passes))
}
