import { isContentPath, toScriptReadPath } from './luau.ts'

/** An instance as Studio's "search_game_tree" tells it, with whatever other fields Studio adds. */
export interface GameTreeNode {
  fullPath?: string
  name?: string
  className?: string
  parentName?: string
  unexploredChildCount?: number
  [field: string]: unknown
}

/** What a line says already. */
const IMPLIED = ['fullPath', 'name', 'className', 'parentName', 'unexploredChildCount']

function extraFields(node: GameTreeNode): string {
  return Object.entries(node)
    .filter(([field]) => !IMPLIED.includes(field))
    .map(([field, value]) => [field, typeof value === 'string' ? value : JSON.stringify(value)])
    .filter(([, text]) => text && !['null', '{}', '[]'].includes(text))
    .map(([field, text]) => ` ${field}=${text}`)
    .join('')
}

function lineOf(node: GameTreeNode): string {
  const children = Number(node.unexploredChildCount) > 0 ? ` +${node.unexploredChildCount} children` : ''
  return `${toScriptReadPath(node.fullPath ?? '')} (${node.className || 'Instance'})${children}${extraFields(node)}`
}

/** One line an instance. Without a path (`scoped`) the engine's own services are left out. */
export function formatGameTree(
  nodes: GameTreeNode[],
  { scoped, limit, truncated }: { scoped: boolean; limit: number; truncated: boolean },
): string {
  const instances = nodes.filter((node) => node.fullPath && node.className !== 'DataModel')
  const shown = scoped ? instances : instances.filter((node) => isContentPath(node.fullPath ?? ''))
  const hidden = instances.length - shown.length

  const notes: string[] = []
  if (hidden > 0) notes.push(`${hidden} engine-internal instances omitted; pass path to look inside one.`)
  if (shown.length > limit || truncated) {
    notes.push('Results truncated: narrow with path, keywords or instance_type, or raise head_limit.')
  }
  if (shown.length > 0) return [...shown.slice(0, limit).map(lineOf), ...notes].join('\n')
  return notes.length > 0 ? ['No content instances matched.', ...notes].join('\n') : 'No instances matched.'
}
