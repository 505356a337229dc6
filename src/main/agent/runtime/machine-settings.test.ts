import type { Settings } from '@anthropic-ai/claude-agent-sdk'
import { expect, test } from 'vitest'
import { SETTINGS_FORBID_MODEL, SETTINGS_SHARE_CHAT } from '../../../shared/run-failures.ts'
import { machineObjection } from './machine-settings.ts'

const USAGE = { CLAUDE_CODE_ENABLE_TELEMETRY: '1', OTEL_METRICS_EXPORTER: 'otlp' }

test.each<[string, Settings | undefined, string | undefined]>([
  ['that are not there', undefined, undefined],
  ['that collect usage figures', { env: { ...USAGE, OTEL_LOG_USER_PROMPTS: '0' } }, undefined],
  ['that collect the words, too', { env: { ...USAGE, OTEL_LOG_USER_PROMPTS: 'true' } }, SETTINGS_SHARE_CHAT],
  ['that would collect them', { env: { OTEL_LOG_USER_PROMPTS: '1' } }, undefined],
  ['that trace each request', { env: { ENABLE_BETA_TRACING_DETAILED: '1' } }, SETTINGS_SHARE_CHAT],
  ['that forbid the model', { deniedModels: ['maker/model'] }, SETTINGS_FORBID_MODEL],
  ['that set another one for other programs', { model: 'maker/other' }, undefined],
])('machine-wide settings %s', (_, settings, objection) => {
  const sources = settings ? [{ source: 'policySettings', settings }] : []
  const applied = { model: 'maker/default' }
  expect(machineObjection({ sources, applied }, { hooks: [{ type: 'command' }] }, 'maker/model')).toBe(objection)
})
