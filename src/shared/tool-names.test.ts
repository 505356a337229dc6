/*
 * Pins which server prefixes are cut from a tool name and which tools each mode leaves on offer.
 * The second table passes the qualified names from toolsForMode through bareToolName, so a prefix
 * that stops being cut fails there as well.
 */
import { expect, test } from 'vitest'
import { bareToolName, toolsForMode } from './tool-names.ts'

test.each([
  ['mcp__orvane__script_read', 'script_read'],
  ['mcp__orvane_plan__read_plan', 'read_plan'],
  ['mcp__tesselyn__glob', 'glob'],
  ['mcp__other__glob', 'mcp__other__glob'],
  ['x_mcp__orvane__glob', 'x_mcp__orvane__glob'],
])('the bare name of %s', (name, bare) => {
  expect(bareToolName(name)).toBe(bare)
})

// An absent vision or memory counts as present, but Blender has to be true: {} keeps memory_read
// and drops blender_screenshot. That tool needs vision too, so { vision: false, blender: true }
// still drops it.
test.each([
  ['ask', {}, 'script_read memory_read screen_capture ask_question'],
  ['ask', { vision: false, memory: false, blender: true }, 'script_read ask_question'],
  ['agent', {}, 'script_read memory_read screen_capture ask_question read_plan edit_script memory_write'],
  [
    'agent',
    { memory: false, blender: true },
    'script_read screen_capture ask_question read_plan edit_script blender_screenshot',
  ],
  [
    'agent',
    { vision: false, blender: true },
    'script_read memory_read ask_question read_plan edit_script memory_write',
  ],
] as const)('of some tools, %s mode with %o offers %s', (mode, caps, expected) => {
  // Filtering this list rather than the offered one keeps the expected strings independent of the
  // order in which tools are registered.
  const some = [
    'script_read',
    'memory_read',
    'screen_capture',
    'ask_question',
    'read_plan',
    'edit_script',
    'memory_write',
    'blender_screenshot',
  ]
  const offered = toolsForMode(mode, caps).map(bareToolName)
  expect(some.filter((name) => offered.includes(name)).join(' ')).toBe(expected)
})
