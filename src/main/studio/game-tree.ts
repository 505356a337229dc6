import { isRecord } from '../../shared/outside-data.ts'
import { fromGame, isContentPath } from './paths.ts'
import { type StudioResult, tryJson } from './result.ts'

type StudioSuccess = Extract<StudioResult, { ok: true }>

/** An instance as Studio's "search_game_tree" returns it. Studio may add other fields. */
export interface GameTreeNode {
  fullPath?: string
  name?: string
  className?: string
  parentName?: string
  unexploredChildCount?: number
  [field: string]: unknown
}

/** The list in the reply, when it has its end. Studio may write a remark behind the list as well as in front of it. */
function wholeList({ json, text }: StudioSuccess): unknown[] | undefined {
  const list = Array.isArray(json) ? json : tryJson(text.match(/\[.*\]/s)?.[0] ?? '')
  return Array.isArray(list) ? list : undefined
}

/** The whole entries of a list whose end is missing, because Studio cuts long replies. */
function cutList({ text }: StudioSuccess): unknown[] | undefined {
  const start = text.indexOf('[')
  if (start < 0) return undefined
  for (let end = text.lastIndexOf('}'); end > start; end = text.lastIndexOf('}', end - 1)) {
    const list = tryJson(`${text.slice(start, end + 1)}]`)
    if (Array.isArray(list)) return list
  }
}

/** The instances of a "search_game_tree" reply; undefined when it failed or holds no list. */
export const gameTreeNodes = (result: StudioResult): GameTreeNode[] | undefined =>
  result.ok ? (wholeList(result) ?? cutList(result))?.filter(isRecord) : undefined

/** Whether instances are missing, because of Studio's limit for instances or for the length of a reply. */
export const isTruncated = (result: StudioResult): boolean =>
  result.ok && (/Output limited to \d+ nodes/i.test(result.text) || (!wholeList(result) && !!cutList(result)))

/** Studio refuses to look deeper. */
export const MAX_TREE_DEPTH = 10

/** Fields that an instance's line shows in another form, or that its path contains. */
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
  return `${fromGame(node.fullPath ?? '')} (${node.className || 'Instance'})${children}${extraFields(node)}`
}

/** One line an instance. Without a path (`scoped`) the engine's own services are left out. */
export function formatGameTree(
  nodes: GameTreeNode[],
  { scoped, limit, truncated, depth }: { scoped: boolean; limit: number; truncated: boolean; depth?: number },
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
  if (notes.length > 0) return ['No content instances matched.', ...notes].join('\n')
  return `No instances matched${depth ? ` down to a depth of ${depth}; pass a deeper path to look further` : ''}.`
}
