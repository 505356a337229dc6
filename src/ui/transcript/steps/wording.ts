import { listOf } from '../../../shared/outside-data.ts'
import { baseName, str, type ToolCall, toolInput, toolOf } from '../tool-call.ts'
import { VERBS, type Verb, type VerbName } from './verbs.ts'

/** What a tool call does, and to what. */
export interface Action {
  verb: Verb
  target: string
  /** Set when the target names nothing in particular; stands in its place while the call runs. */
  vague?: string
}

export type Describe = (call: ToolCall) => Action

export const actionOf = (verb: VerbName, target = '', vague?: string): Action => ({
  verb: VERBS[verb],
  target,
  ...(vague && { vague }),
})

/** Calls of this tool all read the same. */
export const said =
  (verb: VerbName, target?: string, vague?: string): Describe =>
  () =>
    actionOf(verb, target, vague)

/** For tools without words of their own. */
export const saidByName: Describe = (call) => ({ verb: { done: toolOf(call).replaceAll('_', ' ') }, target: '' })

/** Names what the first of these fields holds. */
export const named =
  (verb: VerbName, keys: string[], fallback: string, vague?: string): Describe =>
  (call) => {
    const name = keys.map((key) => str(call, key)).find(Boolean)
    return name ? actionOf(verb, name) : actionOf(verb, fallback, vague)
  }

/** Names the last part of the path in this field. */
export const leaf =
  (verb: VerbName, key: string, fallback: string, vague: string): Describe =>
  (call) => {
    const path = str(call, key)
    return path ? actionOf(verb, baseName(path)) : actionOf(verb, fallback, vague)
  }

/** Quotes what was searched for. */
export const sought =
  (verb: VerbName, what: string, key = 'query'): Describe =>
  (call) =>
    actionOf(verb, `${what} “${str(call, key) ?? ''}”`)

export const memoryTopic =
  (verb: VerbName): Describe =>
  (call) =>
    actionOf(verb, `memory: ${str(call, 'name') ?? 'topic'}`)

export const readThread: Describe = (call) =>
  actionOf('read', `DevForum: ${str(call, 'url')?.split('/t/')[1]?.split('/')[0] ?? 'thread'}`)

export const readDocs: Describe = (call) => {
  const url = str(call, 'url')
  if (url?.includes('//devforum.')) return readThread(call)
  const page = url?.split('/').at(-1)?.replace(/\.md$/, '')
  return actionOf('read', page ? `${page} docs` : 'docs')
}

export const searchedLibrary: Describe = (call) => {
  const library = str(call, 'library') ?? 'library'
  // An id such as "/owner/name" says the name after its owner.
  const name = (library.startsWith('/') && library.split('/')[2]) || library
  return sought('search', `${name} docs for`)(call)
}

export const inputList = (call: ToolCall, key: string): unknown[] => listOf(toolInput(call)[key])

export const uploadedAttachments: Describe = (call) => {
  const numbers = inputList(call, 'attachment_indexes').filter((index) => typeof index === 'number')
  if (numbers.length === 0) return actionOf('upload', 'attached image(s)')
  return actionOf('upload', `attachment${numbers.length === 1 ? '' : 's'} ${numbers.join(', ')}`)
}

export const viewedAssets: Describe = (call) => {
  const count = inputList(call, 'asset_ids').length
  if (count === 1) return actionOf('view', 'an asset', 'asset…')
  return actionOf('view', count > 1 ? `${count} assets` : 'assets')
}

const CHARTS = new Map([
  ['trending', 'trending'],
  ['playing', 'top playing'],
  ['up_and_coming', 'up and coming'],
  ['revisited', 'revisited'],
])

export const searchedGame: Describe = (call) => {
  const about = (target: string, vague?: string) => actionOf('search', target, vague)
  const chart = str(call, 'chart')
  if (chart) return about(`Discover ${CHARTS.get(chart) ?? chart}`)
  const query = str(call, 'query')
  if (query) return about(`games for “${query}”`)
  if (str(call, 'url')) return about('a game link', 'games…')
  const { place_id: placeId, universe_id: universeId } = toolInput(call)
  if (typeof placeId === 'number') return about(`place ${placeId}`)
  return typeof universeId === 'number' ? about(`universe ${universeId}`) : about('games', 'games…')
}

/** What a call to the published game's web interface is about, and the verb of a write where "Changed" would be wrong. */
const CLOUD_TARGETS: [path: RegExp, target: string, write?: VerbName][] = [
  [/^\/analytics-/, 'live analytics'],
  [/^\/game-passes\//, 'game passes'],
  [/^\/developer-products\//, 'developer products'],
  [/^\/ads-management\//, 'ad campaigns'],
  [/^\/toolbox-service\//, 'Creator Store'],
  [/^\/assets\//, 'an asset'],
  [/^\/virtual-events\//, 'events'],
  [/^\/thumbnail-personalization-api\//, 'thumbnails'],
  [/^\/place-version-history-api\//, 'version history'],
  [/^\/server-management\//, 'live servers', 'restart'],
  [/^\/creator-configs-public-api\//, 'live config'],
  [/\/user-restrictions/, 'bans'],
  [/\/secrets/, 'secrets'],
  [/\/notifications/, 'a notification'],
  [/\/groups\//, 'a group'],
  [/\/users\//, 'a player'],
  [/\/instances\//, 'a published instance'],
  [/:restartServers$/, 'live servers', 'restart'],
  [/:publishMessage$/, 'a message to live servers', 'send'],
  [/\/places\/[^/]+$/, 'live place settings'],
  [/^\/cloud\/v2\/universes\/[^/]+$/, 'live game settings'],
]

const cloudCall = (call: ToolCall) => {
  const path = str(call, 'endpoint')?.split('?')[0] ?? ''
  const [, target = 'the live game', write = 'change'] = CLOUD_TARGETS.find(([pattern]) => pattern.test(path)) ?? []
  return { target, write }
}

export const readCloud: Describe = (call) => actionOf('read', cloudCall(call).target)

export const wroteCloud: Describe = (call) => {
  const { target, write } = cloudCall(call)
  return actionOf(write, target)
}

/** Names a call where its verb is left out. */
export const callNoun = ({ verb, target }: Action): string | undefined => verb.noun && `${verb.noun} ${target}`
