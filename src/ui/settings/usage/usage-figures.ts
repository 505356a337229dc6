/*
 * Turns a usage summary into the labels, colours and figures that the usage tab draws.
 * `namedModelIds` picks the models shown one by one, and `groupModels` folds the rest into one
 * entry under `OTHER_ID`, which `modelLabel` and `modelColor` know too. The chart and the list of
 * models therefore agree as long as both get the same ids.
 */
import { findModel } from '../../../shared/models.ts'
import type { UsageSummary } from '../../../shared/usage.ts'

const MAX_MODELS = 5
const MAX_ACTIVITY_ROWS = 10
/** Stands for all models that are not named one by one. */
const OTHER_ID = '__other__'
const OTHER_COLOR = 'var(--text-faint)'

const MODEL_COLORS = new Map([
  ['anthropic/claude-opus-5.5', '#d98a5f'],
  ['openai/gpt-6.1-sol', '#4fb39a'],
  ['z-ai/glm-5.3-flash', '#6f9be8'],
  ['openai/gpt-6-luna', '#7fc7b8'],
  ['deepseek/deepseek-v4.1-flash', '#8a7de0'],
  ['xiaomi/mimo-v2.6-flash', '#e0a84f'],
  ['vercel/laguna-s-2.1', '#c98a5a'],
  ['inclusionai/ling-3.1-flash-1019', '#c98a5a'],
  ['stealth/cat-jam', '#d4a574'],
  [OTHER_ID, OTHER_COLOR],
])
/**
 * The length and order decide the colour of each model without an entry above, so a change here
 * recolours them.
 */
const FALLBACK_COLORS = ['#6f9be8', '#d98a5f', '#8a7de0', '#4fb39a', '#e0a84f', '#d96f9a', '#9bc866']

/** Singular and plural. Tools with the same noun are counted together, tools without one not at all. */
const TOOL_NOUNS = new Map<string, [string, string]>([
  ['edit_script', ['script edit', 'script edits']],
  ['execute_luau', ['command run in Studio', 'commands run in Studio']],
  ['create_instance', ['object created', 'objects created']],
  ['ui_create', ['UI built', 'UIs built']],
  ['start_stop_play', ['playtest', 'playtests']],
  ['playtest', ['playtest', 'playtests']],
  ['screen_capture', ['screenshot', 'screenshots']],
  ['visual_check', ['visual check', 'visual checks']],
  ['ui_layout_check', ['layout check', 'layout checks']],
  ['search_asset', ['asset search', 'asset searches']],
  ['look_game', ['game lookup', 'game lookups']],
  ['script_read', ['script read', 'scripts read']],
  ['script_grep', ['code search', 'code searches']],
  ['script_search', ['code search', 'code searches']],
  ['docs_search', ['docs lookup', 'docs lookups']],
  ['forum_search', ['forum search', 'forum searches']],
  ['library_docs', ['docs lookup', 'docs lookups']],
  ['mechanic_reference', ['reference lookup', 'reference lookups']],
  ['read_instance', ['object inspected', 'objects inspected']],
  ['project_manifest', ['project scan', 'project scans']],
])

export const formatNumber = (n: number): string => n.toLocaleString('en-US')

export function formatTime(ms: number): string {
  // Rounded before it is split into hours, so that 59.5 minutes give "1h" and not "60m".
  const minutes = Math.round(ms / 60_000)
  if (minutes < 1) return ms > 0 ? '<1m' : '0m'
  if (minutes < 60) return `${minutes}m`
  const hours = `${Math.floor(minutes / 60)}h`
  return minutes % 60 === 0 ? hours : `${hours} ${minutes % 60}m`
}

/**
 * An unknown id is cut after its last slash. Without a slash `lastIndexOf` gives -1, and the whole
 * id stays.
 */
export const modelLabel = (id: string): string =>
  id === OTHER_ID ? 'Other' : (findModel(id)?.label ?? id.slice(id.lastIndexOf('/') + 1))

export function modelColor(id: string): string | undefined {
  // `>>> 0` keeps the sum an unsigned 32-bit number, so the remainder below is a valid index and
  // an id has the same colour wherever it is drawn.
  const hash = id.split('').reduce((sum, unit) => (sum * 31 + unit.charCodeAt(0)) >>> 0, 0)
  return MODEL_COLORS.get(id) ?? FALLBACK_COLORS[hash % FALLBACK_COLORS.length]
}

/** The top of an axis that holds `n`: 1, 2 or 5 times a power of ten. */
export function niceMax(n: number): number {
  // Also catches zero and -Infinity, for which the logarithm below gives no usable power. Callers
  // can divide by the result.
  if (n <= 1) return 1
  const power = 10 ** Math.floor(Math.log10(n))
  // For 3 the power is 1 and the factor 5 is the first that holds it. For 51 the power is 10, and
  // even 50 is too small, so the fallback gives 100.
  return ([1, 2, 5].find((factor) => factor * power >= n) ?? 10) * power
}

/** With a time of day the text is read as a local date; without, as UTC. */
export const shortDay = (day: string): string =>
  new Date(`${day}T00:00`).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })

export interface ModelCount {
  id: string
  count: number
}

export const sumOf = (counts: readonly { count: number }[]): number => counts.reduce((sum, { count }) => sum + count, 0)

/**
 * Takes the first five in the order of the summary, without sorting.
 */
export const namedModelIds = ({ models }: UsageSummary): string[] => models.slice(0, MAX_MODELS).map(({ id }) => id)

/** The named models in their order, then all others as one. Models without runs are left out. */
export function groupModels(counts: readonly ModelCount[], namedIds: readonly string[]): ModelCount[] {
  // Going through the ids, not the counts, gives the order of `namedIds`. An id must not appear
  // there twice, or its count would be taken from the rest twice.
  const named = namedIds.flatMap((id) => counts.filter((model) => model.id === id))
  // The rest is the total less the named ones. If nothing remains, the filter drops the entry, and
  // no "Other" is shown.
  return [...named, { id: OTHER_ID, count: sumOf(counts) - sumOf(named) }].filter(({ count }) => count > 0)
}

export function activityRows({ tools }: Pick<UsageSummary, 'tools'>): { label: string; count: number }[] {
  const rows = new Map<string, { label: string; count: number }>()
  for (const tool of tools) {
    const nouns = TOOL_NOUNS.get(tool.name)
    if (!nouns) continue
    const [singular, plural] = nouns
    // Adds to what an earlier tool with the same noun has left. The label is chosen anew from the
    // sum, so 1 and 1 become "2 code searches", not "code search".
    const count = (rows.get(singular)?.count ?? 0) + tool.count
    rows.set(singular, { label: count === 1 ? singular : plural, count })
  }
  // Cut only after sorting, so the smallest rows are the ones to go. Rows with equal counts stay
  // in the order in which their nouns first came up.
  return [...rows.values()].sort((a, b) => b.count - a.count).slice(0, MAX_ACTIVITY_ROWS)
}

/**
 * Figures of zero get no tile. A row without a `format` of its own is written as a plain number.
 */
export const tilesOf = (summary: UsageSummary): { label: string; value: string }[] =>
  [
    { label: 'Runs', number: summary.runs },
    { label: 'Lines of code read', number: summary.linesRead },
    { label: 'Script changes made', number: summary.scriptEdits },
    { label: 'Time spent working', number: summary.activeMs, format: formatTime },
    { label: 'Playtests run', number: summary.playtests },
    { label: 'Chats started', number: summary.chats },
  ]
    .filter(({ number }) => number > 0)
    .map(({ label, number, format = formatNumber }) => ({ label, value: format(number) }))
