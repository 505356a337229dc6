import { z } from 'zod'
import { tool } from '../tool.ts'
import { textResult } from '../tool-result.ts'
import { MECHANICS } from './mechanic-catalogue.ts'
import { getMechanic, type MechanicReference } from './mechanic-library.ts'
import { searchMechanics } from './mechanic-search.ts'

const FENCE = '```'

const bullets = (items: string[]) => items.map((item) => `- ${item}`).join('\n')

function formatMechanic({ title, summary, approach, setup, keyApis, pitfalls, code }: MechanicReference): string {
  const scripts = code.map(
    ({ name, className, location, source }) =>
      `### ${name} (${className} in ${location})\n${FENCE}lua\n${source.trimEnd()}\n${FENCE}`,
  )
  return [
    `# ${title}`,
    summary,
    `## Approach\n${approach}`,
    `## Setup\n${bullets(setup)}`,
    `## Key APIs\n${bullets(keyApis)}`,
    `## Pitfalls\n${bullets(pitfalls)}`,
    `## Code\n${scripts.join('\n\n')}`,
  ].join('\n\n')
}

function formatMatches(query: string): string {
  const lines = searchMechanics(query).map(({ id, title, summary }) => `${id}: ${title} - ${summary}`)
  if (lines.length === 0) return `No reference for "${query}". Proceed with docs_search and your own design.`
  return `${lines.join('\n')}\n\nCall mechanic_reference again with the id of the best match to load it.`
}

export const mechanicReferenceTool = tool({
  description: [
    `Curated, reviewed reference implementations for common gameplay mechanics (${MECHANICS.map(({ title }) => title.toLowerCase()).join(', ')}).`,
    'Call it with a plain description of the mechanic BEFORE writing code for it: skipping it tends to ship the usual mistakes (trusting the client for prices or damage, double-granting purchases, losing data on shutdown).',
    'A description returns matching titles and ids only.',
    'Call it again with the best id, exactly as listed (e.g. "round-system"), to load that reference; read Approach and Pitfalls, and adapt the Setup paths to the real hierarchy of the place.',
    'Then write the scripts with edit_script.',
    'Usually load only one.',
    'When nothing matches, continue with docs_search.',
  ].join(' '),
  input: {
    query: z
      .string()
      .min(1)
      .describe(
        'A plain description of the mechanic, e.g. "pet egg hatching with rarity", or the exact id of a reference returned by an earlier search.',
      ),
  },
  run({ query }) {
    const mechanic = getMechanic(query.trim().toLowerCase())
    return textResult(mechanic ? formatMechanic(mechanic) : formatMatches(query.trim()))
  },
})
