/*
 * Checks which mode and which status text a given state leads to. Each row overrides a few fields
 * of a quiet default: one detected Codex client, no chosen mode and no connections.
 */
import { expect, test } from 'vitest'
import type { ExternalClientStatus, ExternalMcpStatus } from '../../shared/outside-mcp.ts'
import { effectiveExternalMode, externalMcpStatusLine } from './external-mcp-status.ts'

/**
 * Status fields, client fields, the expected mode and a part of the expected text. The last two
 * rows differ only in `error`, which replaces the session count but leaves the mode alone.
 */
const cases: [Partial<ExternalMcpStatus>, Partial<ExternalClientStatus>, string, string][] = [
  [{}, { detected: false }, 'off', 'were not found on this Mac'],
  [{}, { orvane: true, nativeCount: 1 }, 'orvane', 'Not connected yet.'],
  [{}, { nativeCount: 1 }, 'native', "Using Roblox's built-in Studio MCP."],
  [{ mode: 'off', connections: 1 }, { orvane: true }, 'off', 'No Roblox tools'],
  [{ mode: 'orvane', connections: 3 }, {}, 'orvane', 'Connected: 3 sessions'],
  [{ mode: 'orvane', connections: 3, error: 'read-only' }, {}, 'orvane', 'settings files: read-only'],
]

test.each(cases)('%j with a client %j reads as %s', (fields, client, mode, text) => {
  const clients = [{ id: 'codex' as const, detected: true, orvane: false, nativeCount: 0, ...client }]
  const status = { mode: null, clients, serving: true, connections: 0, headless: false, ...fields }
  expect(effectiveExternalMode(status)).toBe(mode)
  expect(externalMcpStatusLine(status).text).toContain(text)
})
