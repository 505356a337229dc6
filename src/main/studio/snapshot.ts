import type { AgentSnapshot, StudioState, StudioWindow } from '../../shared/studio.ts'
import type { StudioClient } from './client.ts'
import { type GameTreeNode, gameTreeNodes } from './game-tree.ts'
import {
  buildProjectKey,
  displayPlaceName,
  experienceNameFromLabel,
  extractPlaceName,
  extractRobloxPlaceIdFromStudioName,
  formatProjectLabel,
  isPlaceholderPlaceName,
  isPublished,
  pickProbePath,
} from './place-names.ts'
import {
  areAllUnknown,
  computeReadiness,
  friendlyNames,
  needsStudioWindowPick,
  PICK_STUDIO_DETAIL,
  probeRequiredTools,
} from './readiness.ts'
import { linkToWindow, openWindows } from './studio-windows.ts'

/** A Studio that is busy for a moment keeps its place in the title bar. */
const DISCONNECT_AFTER_FAILS = 3
/** Studio shows "Place1" for a moment while a place loads. */
const PLACEHOLDER_GRACE_POLLS = 2
const PIN_AGAIN_MS = 60_000
const TREE_KEEP_MS = 30_000

/** What one client told before. Every call runs on Studio's main thread, so none is made twice without need. */
interface Poll {
  /** State reads that failed in a row. */
  failStreak: number
  pinned?: { id: string; at: number }
  tree?: { key: string; nodes: GameTreeNode[]; at: number }
}

export interface SnapshotOptions {
  models(): Pick<AgentSnapshot, 'availableModels' | 'defaultModel'>
  /** Whether a model can be paid for: a provider key is set, or an account is signed in. */
  hasKey(): boolean
  now?: () => number
  debug?: boolean
}

export function createSnapshots({ models, hasKey, now = Date.now, debug = false }: SnapshotOptions) {
  const polls = new WeakMap<StudioClient, Poll>()
  let placeholders = { windowId: '', polls: 0 }

  const pollOf = (client: StudioClient): Poll => {
    const poll = polls.get(client) ?? { failStreak: 0 }
    polls.set(client, poll)
    return poll
  }

  async function readState(client: StudioClient, poll: Poll, warnings: string[]): Promise<StudioState | undefined> {
    const { result, state } = await client.getStudioState()
    poll.failStreak = result.ok ? 0 : poll.failStreak + 1
    if (debug && !result.ok) warnings.push(`get_studio_state failed (${result.channel}): ${result.error}`)
    if (debug && result.ok) console.info('[agent] studio state', result.text.replaceAll('\n', ' | '))
    return result.ok ? state : undefined
  }

  /** Studio's MCP server often leaves every window inactive until told which one to serve. */
  async function pin(client: StudioClient, poll: Poll, window: StudioWindow | undefined, connected: boolean) {
    if (!window?.id) {
      poll.pinned = undefined
      return
    }
    const at = now()
    if (connected && poll.pinned?.id === window.id && at - poll.pinned.at <= PIN_AGAIN_MS) return
    const result = await client.call('set_active_studio', { studio_id: window.id })
    poll.pinned = result.ok ? { id: window.id, at } : undefined
    return result.ok ? undefined : `set_active_studio failed (${result.channel}): ${result.error}`
  }

  async function readTree(client: StudioClient, poll: Poll, windowId: string, datamodelType: string) {
    const key = `${windowId}|${datamodelType}`
    if (poll.tree?.key === key && now() - poll.tree.at < TREE_KEEP_MS) return poll.tree.nodes
    const result = await client.call('search_game_tree', { max_depth: 1, datamodel_type: datamodelType })
    poll.tree = result.ok ? { key, nodes: gameTreeNodes(result) ?? [], at: now() } : undefined
    return poll.tree?.nodes
  }

  /** A placeholder is shown only once it has stayed. */
  function allowPlaceholders(windowId: string, names: (string | null)[]): boolean {
    const known = names.filter((name) => name !== null)
    if (known.length === 0 || !known.every(isPlaceholderPlaceName)) {
      placeholders = { windowId: '', polls: 0 }
    } else {
      placeholders = { windowId, polls: placeholders.windowId === windowId ? placeholders.polls + 1 : 1 }
    }
    return placeholders.polls >= PLACEHOLDER_GRACE_POLLS
  }

  return {
    /** State reads of this client that failed in a row. */
    failStreak: (client: StudioClient): number => pollOf(client).failStreak,

    /** What is known without any Studio. */
    emptySnapshot: (warnings: string[]): AgentSnapshot => ({
      connected: false,
      link: 'offline',
      place: null,
      placeId: null,
      robloxPlaceId: null,
      projectKey: null,
      state: null,
      studios: [],
      activeStudioSet: false,
      toolCount: 0,
      tools: [],
      requiredTools: [],
      readiness: computeReadiness({ connected: false, tools: [], hasKey: hasKey(), windows: [] }),
      warnings,
      ...models(),
    }),

    async buildSnapshot(client: StudioClient, previous?: AgentSnapshot): Promise<AgentSnapshot> {
      const poll = pollOf(client)
      const warnings: string[] = []

      let state = await readState(client, poll, warnings)
      const studios = await openWindows(client)
      if (debug) console.info('[agent] studio windows', studios)
      const active = studios.find((one) => one.active)
      // The calls of a run change the active window, and the user does not move with them.
      const isBorrowed = active !== undefined && active.id === client.switchedTo()
      const own = isBorrowed ? studios.find(({ id }) => id === previous?.placeId) : undefined
      const window = own ?? active ?? (studios.length === 1 ? studios[0] : undefined)
      const isElsewhere = own !== undefined && own !== active
      if (isElsewhere) poll.pinned = undefined
      const pinFailure = await pin(client, poll, window, state !== undefined)
      // Until here Studio spoke of the window in which the run works.
      if (isElsewhere) state = await readState(client, poll, warnings)
      const connected = state !== undefined
      if (connected && pinFailure) warnings.push(pinFailure)
      const datamodelType = state?.datamodelType || 'Edit'
      const tree = connected ? await readTree(client, poll, window?.id ?? '', datamodelType) : undefined

      // What the last snapshot showed stays through a short silence, but never moves on to another window.
      const lasts = poll.failStreak < DISCONNECT_AFTER_FAILS
      const placeId = window?.id || (lasts && previous?.placeId) || null
      const before = lasts && previous?.placeId === placeId ? previous : undefined

      const named = window ? extractRobloxPlaceIdFromStudioName(window.name) : null
      const robloxPlaceId = [named, before?.robloxPlaceId].find(isPublished) ?? named
      const windowName = window ? displayPlaceName(window.name) : null
      const dataModelName = tree === undefined ? null : extractPlaceName(tree)
      const label = formatProjectLabel({
        experienceName: windowName ?? experienceNameFromLabel(before?.place),
        dataModelName,
        robloxPlaceId,
        allowPlaceholders: allowPlaceholders(window?.id ?? '', window ? [windowName, dataModelName] : []),
      })
      const place = lasts ? (label ?? before?.place ?? null) : null
      const link = connected ? 'live' : place === null ? 'offline' : 'degraded'
      const shown = {
        connected,
        link,
        place,
        placeId,
        robloxPlaceId,
        projectKey: buildProjectKey(robloxPlaceId, placeId),
      } as const

      const hasChanged =
        !previous || Object.entries(shown).some(([field, value]) => previous[field as keyof typeof shown] !== value)
      let requiredTools = lasts ? (previous?.requiredTools ?? []) : []
      if (connected && (hasChanged || areAllUnknown(requiredTools))) {
        const verifiedByConnect = new Set<string>()
        // The calls of a run go to its window, which cannot be reached then.
        if (!pinFailure) verifiedByConnect.add('get_studio_state')
        if (!pinFailure && tree !== undefined) verifiedByConnect.add('search_game_tree')
        const place = { datamodelType, knownInstancePath: pickProbePath(tree ?? []) }
        requiredTools = await probeRequiredTools(linkToWindow(client, placeId), place, verifiedByConnect)
      }

      const needsPick = needsStudioWindowPick(studios)
      const missing = requiredTools.filter((tool) => tool.status === 'missing')
      if (needsPick) warnings.push(PICK_STUDIO_DETAIL)
      if (missing.length > 0) warnings.push(`Required tools missing/disabled: ${friendlyNames(missing)}`)
      if (link === 'offline' && !needsPick) {
        warnings.push(
          'No active Roblox Studio place found. Open a place in Studio and Orvane will pick it up automatically.',
        )
      }

      const tools = client.listTools()
      return {
        ...shown,
        state: state ?? (link === 'degraded' ? (previous?.state ?? null) : null),
        studios,
        activeStudioSet: studios.some((one) => one.active),
        toolCount: tools.length,
        tools,
        requiredTools,
        readiness: computeReadiness({ connected, tools: requiredTools, hasKey: hasKey(), windows: studios }),
        warnings,
        ...models(),
      }
    },
  }
}

export type Snapshots = ReturnType<typeof createSnapshots>
