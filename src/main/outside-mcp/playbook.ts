// Turns the texts written for Orvane's own agent into their form for outside agents.
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { SENTENCE_SPLIT } from '../prompts/section.ts'
import { IN_APP_ONLY_TOOL_NAMES } from './offer.ts'

/**
 * The playbook follows this order, not that of the system prompt. A section whose tag is missing
 * here, such as identity, does not reach outside agents.
 */
const PLAYBOOK_TAGS = [
  'paths',
  'tool_calling',
  'when_stuck',
  'agent_skills',
  'coding_rules',
  'code_investigation',
  'game_integrity',
  'making_changes',
  'verification',
  'limits',
  'ship_quality',
  'architecture',
  'assets',
  'animations',
  'games',
  'ui_conventions',
  'playtesting',
  'memory_use',
  'context_honesty',
  'safety',
]

/**
 * Without the g flag, test() keeps no position between calls, so one pattern can serve line after
 * line.
 */
const IN_APP_TOOL = new RegExp(`\\b(?:${IN_APP_ONLY_TOOL_NAMES.join('|')})\\b`)
const IN_APP_RUNTIME =
  /\bmcp__orvane__|\bSubagents? \(Agent tool\)|<studio_context>|<memory>|<active_skills>|the app already waits|the app runs them|is sent back/
/**
 * A match drops the whole line, not just the sentence: "Be quick. Send SUBAGENTS." goes
 * completely.
 */
const IN_APP_LINE = /\b(?:subagents?|Agent call)\b/i
const CATALOGUE_HEAD = /^- [\w-]+: /

const withoutSentences = (line: string, unwanted: RegExp): string =>
  line
    .split(SENTENCE_SPLIT)
    .filter((sentence) => !unwanted.test(sentence))
    .join(' ')

function stripLine(line: string): string {
  if (!IN_APP_TOOL.test(line)) return line
  const [head = ''] = line.match(CATALOGUE_HEAD) ?? []
  // The head of a catalogue line is set aside so that it survives the loss of the first sentence.
  // "- live-game: Write with cloud_write. Read with cloud_read." keeps its name and the second
  // sentence, while "- a: Use task_list." has nothing left and becomes an empty line.
  const rest = withoutSentences(line.slice(head.length), IN_APP_TOOL)
  return rest && head + rest
}

/** Drops every sentence that names a tool which only Orvane's own agent has. */
export function stripInAppMentions(text: string): string {
  // Text that names no such tool returns as it is. Otherwise the steps below would also join its
  // sentences with single spaces and collapse its blank lines.
  if (!IN_APP_TOOL.test(text)) return text
  return text
    .split('\n')
    .map(stripLine)
    .filter((line, index, lines) => line.trim() !== '' || lines[index - 1]?.trim() !== '')
    .join('\n')
}

export const stripInAppMentionsFromResult = (result: CallToolResult): CallToolResult => ({
  ...result,
  content: result.content.map((block) =>
    block.type === 'text' ? { ...block, text: stripInAppMentions(block.text) } : block,
  ),
})

/** The sections of the system prompt that hold for any agent that works in Studio. */
export function buildPlaybook(systemPrompt: string): string {
  const lines = systemPrompt.split('\n')
  return PLAYBOOK_TAGS.flatMap((tag) => {
    const start = lines.indexOf(`<${tag}>`)
    // The search begins at the opening tag, so a closing tag further up cannot end the section.
    const end = lines.indexOf(`</${tag}>`, start)
    if (start < 0 || end < 0) return []
    const kept = lines.slice(start, end + 1).filter((line) => !IN_APP_LINE.test(line))
    return stripInAppMentions(kept.map((line) => withoutSentences(line, IN_APP_RUNTIME)).join('\n'))
  }).join('\n\n')
}
