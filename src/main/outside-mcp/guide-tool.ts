/*
 * Builds the tool that gives outside agents the playbook, a note on pending checks and, with
 * memory on, an index of saved topics. A run asks first whether the session is blocked and then
 * returns that reason alone. Memory is listed anew in each run, so topics saved since the last
 * call show up.
 */
import type { MemoryListing } from '../../shared/memory.ts'
import { oneLine } from '../../shared/text.ts'
import { tool } from '../tools/tool.ts'
import { errorResult, LONG_RESULT_CHARS, textResult } from '../tools/tool-result.ts'
import { buildPlaybook } from './playbook.ts'

const VERIFICATION_NOTE =
  'When a change still owes a check, a tool result ends with "Orvane verification pending: <reason>". Finish that check or report the behavior as unverified. No reminder only means no tracked obligation remains, not proof of correctness, visual quality or fun.'

export interface GuideOptions {
  systemPrompt: string
  sessionBlocked(): string | undefined
  /** Left out while the user has memory switched off. */
  listMemory?(): Promise<MemoryListing>
}

async function memoryIndex(listMemory: () => Promise<MemoryListing>): Promise<string> {
  // A listing that fails is logged and leaves `listing` undefined, which gives no topics; the
  // agent still gets its playbook.
  const listing = await listMemory().catch((cause) => console.warn('[mcp] memory index not read', { cause }))
  // Topics of the place come before global ones, and each description is put on one line to keep
  // the list intact.
  const topics = (['place', 'global'] as const).flatMap((scope) =>
    (listing?.[scope] ?? []).map(
      ({ name, type, description }) => `- ${name} (${type}, ${scope}): ${oneLine(description)}`,
    ),
  )
  const heading =
    topics.length > 0
      ? 'Saved memory for this project (memory_read a topic before relying on it):'
      : 'No saved memory yet. memory_write what a future conversation would need and cannot read from the place.'
  return ['<memory_index>', heading, ...topics, '</memory_index>'].join('\n')
}

/** Gives an outside agent what Orvane's own agent has in its system prompt. */
export const guideTool = ({ systemPrompt, sessionBlocked, listMemory }: GuideOptions) =>
  tool({
    description:
      "Orvane's Roblox engineering playbook (paths, investigation, verification, architecture, UI and asset rules, skills list) plus the memory index for this project. Call once at the start of Roblox work in a conversation.",
    input: {},
    maxResultChars: LONG_RESULT_CHARS,
    async run() {
      const blocked = sessionBlocked()
      if (blocked) return errorResult(blocked)
      // An empty array, rather than an empty string, avoids trailing blank lines when memory is
      // off.
      const index = listMemory ? [await memoryIndex(listMemory)] : []
      return textResult([buildPlaybook(systemPrompt), VERIFICATION_NOTE, ...index].join('\n\n'))
    },
  })
