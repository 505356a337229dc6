import { isRecord } from '../../../shared/outside-data.ts'
import { isSignedEnvelope, type SignedEnvelope } from './signatures.ts'

/** What the backend may change without a new release of the application. */
export interface ConfigPayload {
  config_version: string
  prompt_version: string
  prompts: Record<string, string>
  prompt_appendix?: unknown
  skills: Record<string, string>
  /** Empty when the built-in catalogue applies. */
  model_catalog: unknown[]
  flags: Record<string, unknown>
  /** The page bundle to install. The updater checks its fields. */
  renderer_override: Record<string, unknown> | null
  project_hash_salt?: unknown
  server_time_ms: number
}

/** The configuration that the application brings along. It changes nothing. */
export const BUNDLED_CONFIG: ConfigPayload = {
  config_version: 'bundled',
  prompt_version: 'bundled',
  prompts: {},
  skills: {},
  model_catalog: [],
  flags: {},
  renderer_override: null,
  server_time_ms: 0,
}

const isStringRecord = (value: unknown) =>
  isRecord(value) && Object.values(value).every((member) => typeof member === 'string')

const isConfigPayload = (value: unknown): value is ConfigPayload =>
  isRecord(value) &&
  typeof value.config_version === 'string' &&
  typeof value.prompt_version === 'string' &&
  isStringRecord(value.prompts) &&
  isStringRecord(value.skills) &&
  Array.isArray(value.model_catalog) &&
  isRecord(value.flags) &&
  (value.renderer_override === null || isRecord(value.renderer_override)) &&
  typeof value.server_time_ms === 'number'

export const isEnvelope = (value: unknown): value is SignedEnvelope<ConfigPayload> =>
  isSignedEnvelope(value) && isConfigPayload(value.payload)

/** The backend signs the same configuration anew for every request, each time with its clock. */
export const samePayload = (a: ConfigPayload, b: ConfigPayload): boolean =>
  JSON.stringify({ ...a, server_time_ms: 0 }) === JSON.stringify({ ...b, server_time_ms: 0 })
