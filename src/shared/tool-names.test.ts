import { expect, test } from 'vitest'
import {
  AUTO_APPROVED_TOOL_NAMES,
  bareToolName,
  MUTATING_TOOL_NAMES,
  SERVER_TOOL_ORDER,
  STUDIO_TOOL_NAMES,
  toolsForMode,
} from './tool-names.ts'

test.each([
  ['mcp__orvane__script_read', 'script_read'],
  ['mcp__orvane_plan__read_plan', 'read_plan'],
  ['mcp__tesselyn__glob', 'glob'],
  ['mcp__other__glob', 'mcp__other__glob'],
  ['x_mcp__orvane__glob', 'x_mcp__orvane__glob'],
])('the bare name of %s', (name, bare) => {
  expect(bareToolName(name)).toBe(bare)
})

test.each([
  ['ask', {}, 25],
  ['ask', { vision: false }, 24],
  ['ask', { memory: false }, 24],
  ['ask', { blender: true }, 25],
  ['agent', {}, 59],
  ['agent', { vision: false }, 56],
  ['agent', { memory: false }, 56],
  ['agent', { blender: true }, 63],
] as const)('%s mode with %o offers %i tools', (mode, caps, count) => {
  expect(new Set(toolsForMode(mode, caps)).size).toBe(count)
})

test('no changing tool runs unasked, and agent mode leaves no tool out', () => {
  expect(MUTATING_TOOL_NAMES.filter((name) => AUTO_APPROVED_TOOL_NAMES.includes(name))).toEqual([])
  const offered = toolsForMode('agent', { blender: true }).map(bareToolName)
  expect(SERVER_TOOL_ORDER.filter((tool) => !offered.includes(tool))).toEqual([])
  expect(SERVER_TOOL_ORDER).toHaveLength(60)
  expect(Object.keys(STUDIO_TOOL_NAMES)).toHaveLength(67)
})
