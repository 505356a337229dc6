/*
 * Turns chat messages into labelled text entries with a blank line between them. One pass keeps
 * the order, and a flag set by a hidden tool call drops the result that follows it. Roles without
 * a branch, such as thinking, are left out.
 */
import type { ChatMessage } from '../../shared/chats.ts'
import { cutHead } from '../../shared/text.ts'

const TOOL_RESULT_MAX = 600
/** Their results are the application's own instructions, not part of the conversation. */
const HIDDEN_FEEDBACK_TOOLS = new Set(['activate_skill'])

const clip = (text: string) => (text.length > TOOL_RESULT_MAX ? `${cutHead(text, TOOL_RESULT_MAX)}…` : text)

/** The chat as plain text, for the readers of the feedback. */
export function feedbackTranscript(messages: readonly ChatMessage[]): string {
  const entries: string[] = []
  let skipsNextResult = false
  for (const { role, text: rawText, parentToolUseId, toolError } of messages) {
    const text = rawText.trim()
    const indent = parentToolUseId ? '  ' : ''
    if (role === 'tool-call') {
      // "mcp__orvane__script_read" becomes "script_read". The prefix has to go before the lookup,
      // since the hidden set holds bare names.
      const tool = text.replace(/^mcp__.*__/, '') || 'tool'
      skipsNextResult = HIDDEN_FEEDBACK_TOOLS.has(tool)
      if (!skipsNextResult) entries.push(`${indent}[tool] ${tool}`)
      continue
    }
    if (role === 'tool-result') {
      if (text && !skipsNextResult) entries.push(`${indent}[${toolError ? 'error' : 'result'}] ${clip(text)}`)
    } else if (role === 'assistant') {
      if (text) entries.push(`${indent}Orvane: ${text}`)
    } else if (role === 'user') entries.push(`User: ${text}`)
    else if (role === 'error') entries.push(`[error] ${clip(text)}`)
    else continue
    // Roles left out above skip this line, so a thought between a hidden call and its result does
    // not end the skip.
    skipsNextResult = false
  }
  return entries.join('\n\n')
}
