/** The kinds of work, in the order in which a run's summary names them. */
export const CATEGORY_ORDER = [
  'edit',
  'file',
  'search',
  'docs',
  'luau',
  'play',
  'instance',
  'command',
  'delegate',
  'asset',
  'view',
  'share',
  'memory',
  'questions',
  'plan',
] as const

export type ActionCategory = (typeof CATEGORY_ORDER)[number]

const EXPLORE_CATEGORIES = new Set<ActionCategory>(['file', 'search', 'docs'])

/** Calls of one family may share a run. */
export const actionFamilyOf = (category: ActionCategory): string =>
  EXPLORE_CATEGORIES.has(category) ? 'explore' : category
