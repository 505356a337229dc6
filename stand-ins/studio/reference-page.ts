/** Pages of Roblox's API reference, from the comments of its published declarations. */

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

/**
 * Takes "Part" from an address that ends in "classes/Part", "classes/Part.md" or
 * "classes/Part#Size". A further path segment after the name matches nothing.
 */
const ADDRESS = /\/docs\/reference\/engine\/classes\/(\w+?)(?:\.md)?(?:[#?].*)?$/
/**
 * Captures the comment, the name and the mark after it, "(" for a method and ":" for the rest, by
 * which the page is later split into its two lists.
 */
const MEMBER = /\/\*\*([\s\S]*?)\*\/\s*(?:readonly |get )?(\w+)(?:<[^(]*>)?(\(|:)/g

/** A comment's first paragraph. */
function summaryOf(comment: string): string {
  const lines = comment.split('\n').map((line) => line.replace(/^\s*\*\s?/, '').trim())
  const [first = ''] = lines.join('\n').trim().split('\n\n')
  // A paragraph that is only a list of tags or a link counts as empty, so a member gets "No
  // description." instead.
  return first.startsWith('- **') || first.startsWith('[Creator Hub]') ? '' : first.replaceAll('\n', ' ')
}

export function referencePage(address: string): string | undefined {
  const name = ADDRESS.exec(address)?.[1]
  if (!name) return undefined
  const manifest = createRequire(import.meta.url).resolve('@rbxts/types/package.json')
  const declarations = readFileSync(join(dirname(manifest), 'include/generated/None.d.ts'), 'utf8')
  const start = declarations.search(new RegExp(`^interface ${name}\\b`, 'm'))
  if (start < 0) return undefined
  const comment = declarations.slice(declarations.lastIndexOf('/**', start) + 3, declarations.lastIndexOf('*/', start))
  // The first brace at the start of a line closes the interface, as nested ones are indented.
  const body = declarations.slice(start, declarations.indexOf('\n}', start))
  const members = [...body.matchAll(MEMBER)].filter(([, , member]) => !member?.startsWith('_nominal_'))
  const listed = (title: string, mark: string) => [
    `## ${title}`,
    ...members
      .filter(([, , , kind]) => kind === mark)
      .map(([, text = '', member]) => `### ${member}\n\n${summaryOf(text) || 'No description.'}`),
  ]
  return [`# ${name}`, summaryOf(comment), ...listed('Properties and events', ':'), ...listed('Methods', '(')].join(
    '\n\n',
  )
}
