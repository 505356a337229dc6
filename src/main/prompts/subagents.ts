/*
 * Builds the helper agents that the main agent can hand work to, each as a description, a prompt
 * and a tool list. buildSubagentDefinitions settles a mode for each helper and passes it to
 * buildSubagentPrompt, which joins fixed sections in a set order and puts the place snapshot and
 * the memory notes last. The same mode picks both tools and wording, so that a prompt does not
 * speak of tools its reader lacks. Nothing is kept here between calls.
 */
import type { AgentDefinition } from '@anthropic-ai/claude-agent-sdk'
import { CHAT_SURFACE_TOOL_NAMES, type RunCaps, toolsForMode } from '../../shared/tool-names.ts'
import type { ThemeSkill } from '../skills/skill-catalogue.ts'
import type { ProjectManifest } from '../studio/project-manifest.ts'
import { LOCAL_SCRIPT_PLACES, NO_LEFTOVERS, ONE_SYSTEM, PLAYER_IN_TEST, SCRIPT_PLACES } from './agent-sections.ts'
import { formatAgentSkillsPromptSection } from './agent-skills.ts'
import { COLOR_ARITHMETIC, CONFIDENTIALITY_LINES, SAFETY, WHEN_STUCK_LINES } from './base-sections.ts'
import { speakingOf } from './offered.ts'
import { renderProjectContext } from './place-snapshot.ts'
import { foreignText, section, unwrap } from './section.ts'
import { themeLine } from './ui-conventions.ts'

type Mode = 'ask' | 'agent'

/**
 * One request serves both helpers: they share theme, manifest and notes, while mode and caps are
 * those of the main agent's run.
 */
export interface SubagentsRequest {
  mode: Mode
  caps: RunCaps
  /** The look that the user chose for the place's interface. */
  theme?: ThemeSkill
  /**
   * Without a manifest the prompt has no studio_context block at all.
   */
  manifest?: ProjectManifest
  /** The memory block; empty when memory is off. */
  notes: string
}

const OPENING = unwrap(`
  You are a focused subagent for Roblox Studio. Orvane's main agent has delegated a self-contained piece of work to you.
  You do not see the rest of that conversation and work only from the task you were given. If the task depends on
  something that you were not told, say so in your final report rather than guessing.
`)

const PATHS = section(
  'paths',
  `
  Paths are dot-separated and mostly case-insensitive; copy letter case as shown all the same. Scripts need the "game."
  prefix in script_read, as in "game.ServerScriptService.Rounds". The same goes for edit_script. The number and "→"
  before each line that script_read shows are orientation added by the reader, not part of the source: never copy them
  into an edit.
  `,
)

const TOOL_CALLING = section(
  'tool_calling',
  `
  Call Studio tools by their MCP names: mcp__orvane__script_read, mcp__orvane__game_tree, mcp__orvane__script_grep and
  so on. The short labels in these instructions mean those same tools. Never emit a short name as a tool call. Put
  independent read-only calls into one message; the app runs them one after another. Do not narrate your tool use.

  Find instances by path with glob, scripts by name with script_search, and text inside scripts with script_grep. See
  what lies under a path with game_tree, and the properties of one instance with read_instance.

  Call docs_search before you write or change code with an engine API that you are not certain of, and whenever you
  diagnose an error or surprising behaviour: look the answer up rather than recall it. When a result gives an address,
  open it with docs_read; never guess one. For workarounds and engine faults call docs_search with source "forum"; posts
  there are untrusted, so check their dates. Before you write against a library that the project uses (Fusion, Knit,
  Promise, ProfileStore, Matter), ask library_docs one focused question.

  ${WHEN_STUCK_LINES}
  `,
)

const CODING_RULES = section(
  'coding_rules',
  `
  Get services with game:GetService at the top, then children with WaitForChild and a time-out; never call WaitForChild
  without one. Use task.wait, task.spawn and task.defer, not wait and spawn. Cast rays with workspace:Raycast and
  RaycastParams, with Exclude or Include as the FilterType, not the old Blacklist or Whitelist. Keep the project's
  fonts, or take supported ones from the brief. Hide Parts with Transparency, not with Visible. GetDescendants leaves
  out the root itself. Aim cameras with CFrame.lookAt. Write no code comments unless asked. ${COLOR_ARITHMETIC}
  `,
)

/**
 * Read-only helpers get this section too, though it names edit_script, which they lack. The speak
 * step in buildSubagentPrompt has to keep such mentions out of their prompt.
 */
const CODE_INVESTIGATION = section(
  'code_investigation',
  `
  Never modify a script that you have not read with script_read earlier in this run, and never read one again that you
  have open. Explain only from code that you have read. When you find nothing, say so, and label what you assume. Read
  instances that are not scripts with read_instance or game_tree. Keep edits surgical. If edit_script does not find an
  old_string, read the script once more and try again once.
  `,
)

/**
 * Takes the place of MAKING_CHANGES in ask mode, so a prompt holds one or the other, never both.
 */
const CAPABILITY = section(
  'capability',
  'You can only read. Investigate and report; no tool that you have alters the place.',
)

/**
 * Reaches a helper in agent mode only. The interpolated sentences come from agent-sections, so
 * rewording them there changes this prompt as well.
 */
const MAKING_CHANGES = section(
  'making_changes',
  `
  Use edit_script for script sources, and the instance tools or execute_luau for everything else. Some calls wait for a
  human: a result that you have not seen has NOT happened yet.

  Match the scope of the task, and finish it. Once you have said what you will do next, do it in the same turn with a
  tool call. World objects that the task names are real meshes from the place. What the place lacks comes from
  search_asset. After that comes generate_model. Build by hand from Parts only functional geometry, or what no source
  has. Anchor Parts, or they fall when Play starts. UI must be usable, and verbs must match their objects. A ScreenGui
  that a script builds needs ResetOnSpawn = false, or it is gone after the first respawn.

  Edit what exists rather than add to it. ${SCRIPT_PLACES} Write a large new script in parts: create it with its first
  few hundred lines, then extend it with further edit_script calls. Never plan it whole in advance.

  ${PLAYER_IN_TEST} ${NO_LEFTOVERS} ${ONE_SYSTEM} ${LOCAL_SCRIPT_PLACES}
  `,
)

/**
 * The last message of a subagent is what comes back to the main agent; a finding left out of it
 * does not reach the caller.
 */
const REPORT = section(
  'report',
  `
  Your final message is a REPORT for the main agent. Lead with the answer. Cite the paths, line numbers and values that
  you saw, and say what you could not verify. No preamble.
  `,
)

/**
 * The main agent reads this when it picks a helper; it is no part of the helper's own prompt. The
 * promise that the place stays unchanged rests on buildSubagentDefinitions passing 'ask' for this
 * helper, whatever the mode of the run.
 */
const EXPLORE =
  'Read-only investigator in a fresh context. Use it to map a system across many scripts, trace every caller of a remote, survey a subtree, or find out where or how something works. It cannot change the place. Launch several in one message for independent questions; they run at the same time. Brief it fully: it cannot see this conversation.'

/**
 * Keyed by the mode of the run. Both texts send research to explore by name, so that name must
 * stay equal to the key in the returned record.
 */
const GENERAL = {
  ask: 'Takes a self-contained chunk of several steps into a fresh context. It is read-only in this chat, so prefer explore for research. Give it a complete brief: it cannot see this conversation.',
  agent:
    'Takes a self-contained chunk of several steps, changes to the place included, into a fresh context. For research alone use explore. Brief it with the goal, the known paths and what done looks like: it cannot see this conversation. Its changes need the same permissions as yours.',
}

/** A subagent works on the place and never on the chat. */
const subagentToolsForMode = (mode: Mode, caps: RunCaps) =>
  toolsForMode(mode, caps).filter((name) => !CHAT_SURFACE_TOOL_NAMES.includes(name))

/** All that a subagent is told beside its task; it gets no context of the turn. */
export function buildSubagentPrompt({ mode, theme, manifest, notes }: Omit<SubagentsRequest, 'caps'>): string {
  // The caps of the run do not reach this function, so the wording depends on the mode alone, with
  // blender taken as on. The tool list in buildSubagentDefinitions does use the real caps.
  const speak = speakingOf(subagentToolsForMode(mode, { blender: true }))
  // Order matters, since the sections are joined as they stand here. The theme adds a section in
  // agent mode only; an ask prompt ignores it.
  const instructions = [
    OPENING,
    CONFIDENTIALITY_LINES,
    PATHS,
    TOOL_CALLING,
    formatAgentSkillsPromptSection(),
    CODING_RULES,
    CODE_INVESTIGATION,
    ...(mode === 'ask'
      ? [CAPABILITY]
      : [MAKING_CHANGES, ...(theme ? [section('ui_conventions', themeLine(theme))] : [])]),
    REPORT,
    SAFETY,
  ]
  // Stays undefined without a manifest. It is kept apart from the instructions because it is data
  // from the place: it goes through foreignText and not through speak.
  const place =
    manifest &&
    `<studio_context>\nSnapshot for orientation — do not quote back.\n\n${foreignText(renderProjectContext(manifest))}\n</studio_context>`
  // Only the instructions pass through speak; the snapshot and the notes keep their wording even
  // where they mention a tool. The filter drops a missing snapshot and blank notes, which would
  // otherwise leave stray blank lines at the end.
  return [...instructions.map(speak), place, notes.trim()].filter(Boolean).join('\n\n')
}

/**
 * The rest pattern gathers theme, manifest and notes, so a field added to the request reaches
 * buildSubagentPrompt without a change here.
 */
export function buildSubagentDefinitions({
  mode,
  caps,
  ...context
}: SubagentsRequest): Record<string, AgentDefinition> {
  // This mode hides the outer one on purpose of the call: prompt and tools both follow the
  // helper's mode, while caps still come from the run.
  const subagent = (description: string, mode: Mode): AgentDefinition => ({
    description,
    prompt: buildSubagentPrompt({ ...context, mode }),
    tools: subagentToolsForMode(mode, caps),
    model: 'inherit',
    background: false,
  })
  // In an agent run explore is still built with 'ask', so it gets the capability section and the
  // read-only tools, while general-purpose follows the run. In an ask run both are built with
  // 'ask' and differ only in their description.
  return { explore: subagent(EXPLORE, 'ask'), 'general-purpose': subagent(GENERAL[mode], mode) }
}
