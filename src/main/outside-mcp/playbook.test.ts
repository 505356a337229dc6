/*
 * Pins how text meant for the in-app agent is cut down for outside agents, first for single texts
 * and then for a whole system prompt.
 */
import { expect, test } from 'vitest'
import { buildPlaybook, stripInAppMentions } from './playbook.ts'

// In the first case the underscore before show_result is a word character, so the \b of the
// pattern finds no tool and the spacing stays untouched.
test.each([
  ['One.  Two.\n\n\nmcp__orvane__show_result', 'One.  Two.\n\n\nmcp__orvane__show_result'],
  ['Use show_result. Then stop.', 'Then stop.'],
  ['Use show_result, then stop.', ''],
  ['Ask with ask_question. then wait! "Go" on.', '"Go" on.'],
  ['- live-game: Write with cloud_write. Read with cloud_read.', '- live-game: Read with cloud_read.'],
  ['Skills:\n- a: Use task_list.\n- b: Use pick_asset.\nEnd', 'Skills:\n\nEnd'],
])('%j reaches an outside agent as %j', (text, expected) => {
  expect(stripInAppMentions(text)).toBe(expected)
})

test('the playbook has its own order of sections, without subagents and what the application does by itself', () => {
  // <limits> shares its line with other text, so the lookup of the exact line misses it and the
  // section is dropped.
  const prompt = [
    '<safety>\nBe careful. Look at <studio_context> first. Call offer_action.\n</safety>',
    '<identity>\nYou are Orvane.\n</identity>',
    '<limits> not on a line of its own\n</limits>',
    '<paths>\nPaths start with game.\nBe quick. Send SUBAGENTS.\n</paths>',
  ].join('\n\n')
  expect(buildPlaybook(prompt)).toBe('<paths>\nPaths start with game.\n</paths>\n\n<safety>\nBe careful.\n</safety>')
})
