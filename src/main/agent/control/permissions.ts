import { join } from 'node:path'
import { entriesOf, isRecord } from '../../../shared/outside-data.ts'
import type { PermissionKind } from '../../../shared/reviews.ts'
import { FIRST_CALL_REVIEW_TOOL_NAMES } from '../../../shared/tool-names.ts'
import { createJsonStore, type StoreFolder } from '../../stores/json-store.ts'

const PERMISSION_KINDS: readonly PermissionKind[] = ['edit', 'execute', 'asset']

interface Policy {
  kinds: PermissionKind[]
  allowAll: boolean
}

export interface Permissions {
  /** What the user allowed in one chat, in the order in which it was granted. */
  chats: ReadonlyMap<string, PermissionKind[]>
  /** Chats in which everything runs unasked. */
  allowAll: ReadonlySet<string>
  /** By chat, the tools that no permission covered until the user approved a call of them there. */
  tools: ReadonlyMap<string, readonly string[]>
  /** The user's setting for every chat. Once it exists, grants in a chat can only add to it. */
  global?: Policy
}

/** What the agent may do without asking. A missing chat id stands for no chat. */
export function createPermissionStore({ dataFolder, onHeld }: StoreFolder) {
  const store = createJsonStore<Permissions>({
    path: join(dataFolder, 'chat-permissions.json'),
    empty: { chats: new Map(), allowAll: new Set(), tools: new Map() },
    read: ({ chats, allowAll, tools, global }) => ({
      chats: new Map(entriesOf(chats).map(([id, kinds]) => [id, knownKinds(kinds)])),
      allowAll: new Set(entriesOf(allowAll).flatMap(([id, on]) => (on ? [id] : []))),
      tools: new Map(entriesOf(tools).map(([id, names]) => [id, knownTools(names)])),
      global: isRecord(global) ? { kinds: knownKinds(global.kinds), allowAll: global.allowAll === true } : undefined,
    }),
    write: ({ chats, allowAll, tools, global }) =>
      JSON.stringify(
        {
          version: 4,
          chats: Object.fromEntries([...chats].filter(([, kinds]) => kinds.length > 0)),
          allowAll: Object.fromEntries([...allowAll].map((id) => [id, true])),
          ...(tools.size > 0 && { tools: Object.fromEntries(tools) }),
          global,
        },
        null,
        2,
      ),
    joinMs: 0,
    onHeld,
    log: {
      unread: '[permissions] failed to read store, starting empty:',
      unwritten: '[permissions] failed to write store:',
    },
  })

  return {
    load: store.load,
    flush: store.flush,

    async list(chatId?: string): Promise<PermissionKind[]> {
      return [...policyFor(await store.load(), chatId).kinds]
    },

    async isAllowAll(chatId?: string): Promise<boolean> {
      return policyFor(await store.load(), chatId).allowAll
    },

    async isAllowed(chatId: string | undefined, kind: PermissionKind): Promise<boolean> {
      const permissions = await store.load()
      const { kinds, allowAll } = policyFor(permissions, chatId)
      return allowAll || kinds.includes(kind) || grantedIn(permissions, chatId).includes(kind)
    },

    /** Sets it for every chat, keeping the kinds that held so far. */
    setAllowAll: (chatId: string | undefined, allowAll: boolean) =>
      store.change((permissions, save) => {
        const policy = policyFor(permissions, chatId)
        if (!permissions.global || policy.allowAll !== allowAll)
          save({ ...permissions, global: { ...policy, allowAll } })
        return allowAll
      }),

    /** Sets the kinds for every chat. Returns those that now hold. */
    setKinds: (chatId: string | undefined, given: PermissionKind[]) =>
      store.change((permissions, save) => {
        const policy = policyFor(permissions, chatId)
        const kinds = knownKinds(given)
        if (permissions.global && knownKinds(policy.kinds).join() === kinds.join()) return [...policy.kinds]
        save({ ...permissions, global: { ...policy, kinds } })
        return kinds
      }),

    /** Allows a kind in one chat only. */
    grant: (chatId: string, kind: PermissionKind) =>
      store.change((permissions, save) => {
        const granted = grantedIn(permissions, chatId)
        if (granted.includes(kind)) return [...granted]
        const kinds = [...granted, kind]
        save({ ...permissions, chats: new Map(permissions.chats).set(chatId, kinds) })
        return kinds
      }),

    async isToolApproved(chatId: string, name: string): Promise<boolean> {
      return (await store.load()).tools.get(chatId)?.includes(name) ?? false
    },
    /** The user has approved a call of this tool: from now on, the chat's permissions hold for it. */
    noteToolApproval: (chatId: string, name: string) =>
      store.change((permissions, save) => {
        const names = permissions.tools.get(chatId) ?? []
        if (!names.includes(name))
          save({ ...permissions, tools: new Map(permissions.tools).set(chatId, [...names, name]) })
      }),

    revoke: (chatId: string, kind: PermissionKind) =>
      store.change((permissions, save) => {
        const policy = policyFor(permissions, chatId)
        const kinds = policy.kinds.filter((other) => other !== kind)
        if (kinds.length < policy.kinds.length) {
          save(
            permissions.global
              ? { ...permissions, global: { ...policy, kinds } }
              : { ...permissions, chats: new Map(permissions.chats).set(chatId, kinds) },
          )
        }
        return kinds
      }),

    forgetChat: (chatId: string) =>
      store.change((permissions, save) => {
        const chats = new Map(permissions.chats)
        const allowAll = new Set(permissions.allowAll)
        const tools = new Map(permissions.tools)
        const had = [chats.delete(chatId), allowAll.delete(chatId), tools.delete(chatId)]
        if (had.includes(true)) save({ ...permissions, chats, allowAll, tools })
      }),
  }
}

export type PermissionStore = ReturnType<typeof createPermissionStore>

const knownKinds = (kinds: unknown): PermissionKind[] =>
  Array.isArray(kinds) ? PERMISSION_KINDS.filter((kind) => kinds.includes(kind)) : []

const knownTools = (names: unknown): string[] =>
  Array.isArray(names) ? [...FIRST_CALL_REVIEW_TOOL_NAMES].filter((name) => names.includes(name)) : []

const grantedIn = ({ chats }: Permissions, chatId = ''): readonly PermissionKind[] => chats.get(chatId) ?? []

/** What the user sees as a chat's permissions: the setting for every chat, or the chat's own while there is none. */
const policyFor = (permissions: Permissions, chatId = ''): Policy =>
  permissions.global ?? {
    kinds: [...grantedIn(permissions, chatId)],
    allowAll: permissions.allowAll.has(chatId),
  }
