import { z } from 'zod'
import type { MemoryBridge } from '../../memory/memory-buckets.ts'
import { MEMORY_TYPES } from '../../memory/memory-topics.ts'
import { type ToolGroup, tool } from '../tool.ts'
import { errorResult, textResult } from '../tool-result.ts'

const scopeField = z
  .enum(['place', 'global'])
  .default('place')
  .describe('"place": this project (default). "global": the user, in every place.')

const calendarDate = (ms: number) => new Date(ms).toISOString().slice(0, 10)

export const memoryTools = (memory: MemoryBridge): ToolGroup => ({
  memory_read: tool({
    description:
      'Read one memory topic by name. The memory index in your context lists every topic with its type and one-line description, not its body: read the topics whose description fits the task before you start.',
    input: { name: z.string().describe('A topic name from the memory index.'), scope: scopeField },
    async run({ name, scope }) {
      const entry = await memory.read(scope, name)
      if (entry) {
        const { type, updatedAt, description, body } = entry
        return textResult(
          `${entry.name} (${type}, ${scope}, updated ${calendarDate(updatedAt)})\n${description}\n\n${body}`,
        )
      }
      const names = await memory.names(scope)
      const existing = names.length > 0 ? `Existing: ${names.join(', ')}.` : 'There are none yet.'
      return errorResult(`No ${scope} memory topic "${name}". ${existing}`)
    },
  }),

  memory_write: tool({
    description: [
      'Save one memory topic per call: replace it or, with mode "append", add lines. Never restate other topics.',
      'Scope "place": how this project\'s systems work, decisions, verified facts and gotchas that apply here. Scope "global": the user\'s preferences, and reusable skills or gotchas that are not about this game.',
      'Types: project; preference; gotcha (a proven pitfall: symptom, cause, fix); skill (a reusable how-to: the description says when to use it, the body is the steps).',
      'Two special place topics:',
      '- "handoff" (type handoff) says where the work stands. Replace it with the last calls of any turn that changed things, as GOAL / DONE / NEXT / UNVERIFIED, so that "continue" works in a fresh context.',
      '- "issues" (type issues) holds one line per problem the user reported: "- [open|fixed-unverified|confirmed] what they see (reported N times; tried: ...)". Mark one confirmed only when the user says so or a probe shows it; on a repeat report reopen it and count it up.',
      'Do not save chat history, anything readable from the code, or one-off task details. A body over its limit is refused, not cut.',
    ].join('\n'),
    input: {
      name: z
        .string()
        .describe('Lowercase letters, digits and hyphens, at most 48. An existing name updates that topic.'),
      scope: scopeField,
      type: z.enum(MEMORY_TYPES).optional().describe('Required for a new topic. Kept when updating.'),
      description: z
        .string()
        .optional()
        .describe(
          'One line of at most 160 characters: what the topic holds and when to read it. Required for a new topic.',
        ),
      body: z.string().describe('Compact bullets, up to 6000 characters (handoff 2500, issues 3000).'),
      mode: z.enum(['replace', 'append']).optional().describe('Default "replace".'),
    },
    async run({ scope, ...topic }) {
      const written = await memory.write(scope, topic)
      if (!written.ok) return errorResult(written.error)
      const { entry, created } = written
      const where = scope === 'global' ? 'saved for every place' : 'saved for this project'
      return textResult(
        `${created ? 'Created' : 'Updated'} ${scope} memory "${entry.name}" (${entry.body.length} chars, ${where}).`,
      )
    },
  }),

  memory_delete: tool({
    description:
      'Delete one memory topic that is stale, wrong or merged into another. Prefer updating with memory_write.',
    input: { name: z.string(), scope: scopeField },
    run: async ({ name, scope }) =>
      (await memory.remove(scope, name))
        ? textResult(`Deleted ${scope} memory "${name}".`)
        : errorResult(`No ${scope} memory topic "${name}".`),
  }),
})
