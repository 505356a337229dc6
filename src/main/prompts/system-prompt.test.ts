/*
 * Checks the assembled prompts as text: which sections appear and in what order, which tools they
 * name, how the remote sections share their budget, and how the chosen theme shows up. The tool
 * check lists the tools of a scripted studio and holds the main prompt, the tool descriptions and
 * the subagent prompts against that list.
 */
import { expect, test } from 'vitest'
import { bareToolName, type RunCaps, STUDIO_TOOL_NAMES } from '../../shared/tool-names.ts'
import { listedSkillNames } from '../skills/skill-catalogue.ts'
import { scriptedStudio } from '../studio/scripted-studio-fixture.ts'
import type { ChatSurface } from '../tools/tool-context.ts'
import { connectTools } from '../tools/tool-fixture.ts'
import { buildSubagentDefinitions } from './subagents.ts'
import { buildSystemPrompt, type SystemPromptRequest } from './system-prompt.ts'

const promptOf = (request: Partial<SystemPromptRequest>) =>
  buildSystemPrompt({ mode: 'agent', caps: {}, ...request }).join('\n\n')
/**
 * Matches opening tags that fill a line of their own; closing tags fail on the slash. Joined into
 * one string, they let a single toBe check presence, absence and order.
 */
const tagsOf = (prompt: string) => [...prompt.matchAll(/^<(\w+)>$/gm)].map(([, tag]) => tag).join(' ')

const START = 'identity confidentiality scope paths tool_calling when_stuck agent_skills available_skills coding_rules'
const AGENT_START = `${START} code_investigation game_integrity exits making_changes`
const AGENT_REST =
  'verification limits ship_quality architecture assets animations games ui_conventions playtesting pacing communication'
const END = 'final_answer offers safety context_honesty context_delivery'

// A missing cap is not the same as false: with {} memory_use is present and text_only and blender
// are absent. Only memory: false, vision: false and blender: true change the sections.
test.each<[Partial<SystemPromptRequest>, string]>([
  [{}, `${AGENT_START} memory_use ${AGENT_REST} ${END}`],
  [{ caps: { memory: false } }, `${AGENT_START} ${AGENT_REST} ${END}`],
  [{ caps: { vision: false, blender: true } }, `${AGENT_START} memory_use ${AGENT_REST} text_only blender ${END}`],
  [
    { mode: 'ask', caps: { vision: true, memory: true, blender: true } },
    `${START} code_investigation capability communication blender ${END}`,
  ],
])('with %j the instructions have the right sections in their order', (request, tags) => {
  expect(tagsOf(promptOf(request))).toBe(tags)
})

/** The tools that a text names, by their short names. */
const toolsIn = (text: string) =>
  [...new Set(Object.values(STUDIO_TOOL_NAMES).map(bareToolName))].filter((name) =>
    new RegExp(`(?:\\b|__)${name}\\b`).test(text),
  )

test.each<['ask' | 'agent', RunCaps]>([
  ['agent', {}],
  ['ask', {}],
])('in %s mode no prompt speaks of a tool that its reader does not have', async (mode, caps) => {
  const studio = await scriptedStudio(() => 'ok')
  // The tools are only listed in this test, never called, so the chat needs no members.
  const { list } = await connectTools(studio, { mode, caps, context: { chat: {} as ChatSurface } })
  const tools = await list()
  const offered = tools.map(({ name }) => name)
  // The plan tools join them in plan mode. An agent without blender_run_python is told how to get it.
  const known = mode === 'ask' ? offered : [...offered, 'propose_plan', 'update_plan', 'blender_run_python']

  const prompt = promptOf({ mode, caps })
  for (const text of [prompt, ...tools.map(({ description = '' }) => description)]) {
    // toolsIn finds both script_read and mcp__orvane__script_read. The underscore counts as a word
    // character, so there is no \b before the second form, and the pattern accepts a double
    // underscore instead.
    expect(toolsIn(text).filter((name) => !known.includes(name))).toEqual([])
  }
  for (const name of listedSkillNames()) expect(prompt).toContain(`\n- ${name}: `)

  const subagents = buildSubagentDefinitions({ mode, caps, notes: '' })
  // These prompt and tools are the subagent's own and hide those of the run above.
  for (const { prompt, tools = [] } of Object.values(subagents)) {
    // Definitions carry full MCP names, while the list has short ones, so the prefix must go
    // before they are compared.
    const own = tools.map(bareToolName)
    expect(offered).toEqual(expect.arrayContaining(own))
    // Stricter than the check on the main prompt: no extra names are allowed here.
    expect(toolsIn(prompt).filter((name) => !own.includes(name))).toEqual([])
  }
  expect(subagents.explore?.prompt).toContain('<capability>')
  expect(subagents.explore?.tools).not.toContain(STUDIO_TOOL_NAMES.editScript)
})

test('the remote configuration adds sections within a budget of its own', () => {
  const remoteOf = (sections: Record<string, string>, appendix?: string) =>
    promptOf({ remote: { promptVersion: '1', sections, appendix } }).match(
      /<\/context_honesty>\n\n(.*)\n\n<context_del/s,
    )?.[1]

  // The value of tone is trimmed to 300 characters, the badly named and the blank section drop
  // out, and the appendix gets what is left: 8000 - 300 = 7700 of its 9000.
  expect(remoteOf({ tone: ` ${'a'.repeat(300)} `, 'Bad-Name': 'b', empty: ' ' }, 'c'.repeat(9000))).toBe(
    `<remote_tone>\n${'a'.repeat(300)}\n</remote_tone>\n\n<remote_policy>\n${'c'.repeat(7700)}\n</remote_policy>`,
  )
  // The first section uses up all 8000 characters, so neither more nor the appendix appears. The
  // tags do not count towards the budget.
  expect(remoteOf({ tone: 'a'.repeat(9000), more: 'b' }, 'c')).toHaveLength(
    8000 + '<remote_tone>\n\n</remote_tone>'.length,
  )
})

test('a place has its own look, and only the one that the user chose', () => {
  expect(promptOf({ theme: 'ui-theme-rounded' })).toMatch(/^Place UI theme \(user-set\): Rounded\./m)
  expect(promptOf({})).toContain('\nNo place UI theme is set')
  const subagents = buildSubagentDefinitions({ mode: 'agent', caps: {}, notes: '', theme: 'ui-theme-rounded' })
  expect(subagents['general-purpose']?.prompt).toMatch(/^Place UI theme \(user-set\): Rounded\./m)
})
