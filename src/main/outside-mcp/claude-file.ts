/*
 * Edits the MCP server entries in Claude Code's JSON file, the user-wide ones as well as those
 * under each project. Opening parses the file into one object that the operations share and change
 * in place; the disk is touched only by saving. The lock helper knows nothing of that object, so
 * opening, editing and saving must all happen inside its callback for the lock to cover them.
 */
import { existsSync, mkdirSync, rmSync, statSync } from 'node:fs'
import { errorMessage } from '../../shared/outcome.ts'
import { entriesOf, fieldsOf, isRecord } from '../../shared/outside-data.ts'
import { type WaitOptions, waitForCondition } from '../../shared/timing.ts'
import {
  type ClientFile,
  isNativeStudioMcp,
  isSameJson,
  NATIVE_NAME,
  ORVANE_SERVER_NAME,
  readClientText,
  type StashedClaudeEntry,
  withOwnVariables,
} from './client-entries.ts'
import { writeAtomic } from './write-atomic.ts'

type JsonObject = Record<string, unknown>

/**
 * Waiting ends after 3 seconds but a lock turns stale only after 10, so one touched just now fails
 * the switch instead of being taken over.
 */
const LOCK_WAIT = { timeoutMs: 3000, intervalMs: 25 }
/** Claude Code keeps touching a lock that it holds, so an older one was left by a crash. */
const LOCK_STALE_MS = 10_000

function readClaude(file: string): JsonObject {
  const text = readClientText(file)
  let config: unknown
  try {
    config = JSON.parse(text)
  } catch (cause) {
    throw new Error(`Could not parse ${file}: ${errorMessage(cause)}`, { cause })
  }
  if (!isRecord(config)) throw new Error(`Unexpected contents in ${file}: expected a JSON object`)
  return config
}

const writeClaude = (file: string, config: JsonObject) => writeAtomic(file, `${JSON.stringify(config, null, 2)}\n`)

const serversOf = (holder: unknown): JsonObject | undefined =>
  isRecord(holder) && isRecord(holder.mcpServers) ? holder.mcpServers : undefined

/** The object under this key; an empty one takes the place of anything else. */
function ensureObject(holder: JsonObject, key: string): JsonObject {
  // The value is stored back into the holder, so that edits to the returned object reach the
  // shared config.
  const value = isRecord(holder[key]) ? holder[key] : {}
  holder[key] = value
  return value
}

/**
 * Creates the levels that are absent, so an entry can be restored even to a project that has since
 * left the file.
 */
function ensureServers(config: JsonObject, scope: StashedClaudeEntry['scope']): JsonObject {
  const holder = scope === 'user' ? config : ensureObject(ensureObject(config, 'projects'), scope.project)
  return ensureObject(holder, 'mcpServers')
}

const claudeScopes = (config: JsonObject) => [
  { scope: 'user' as const, servers: serversOf(config) },
  ...entriesOf(config.projects).map(([project, holder]) => ({ scope: { project }, servers: serversOf(holder) })),
]

const isNativeJsonEntry = (name: string, value: unknown): boolean =>
  name !== ORVANE_SERVER_NAME && isRecord(value) && isNativeStudioMcp(value.command, value.args)

const nativeEntries = (config: JsonObject): StashedClaudeEntry[] =>
  claudeScopes(config).flatMap(({ scope, servers }) =>
    entriesOf(servers)
      .filter(([name, value]) => isNativeJsonEntry(name, value))
      .map(([name, value]) => ({ client: 'claude-code' as const, scope, name, value })),
  )

/** Claude Code's `.claude.json`; undefined when Claude Code is not installed. */
export function openClaudeFile(file: string): ClientFile | undefined {
  if (!existsSync(file)) return undefined
  const config = readClaude(file)
  // Taken from the parsed object, not from the text, so that a difference in formatting alone
  // never causes a write.
  const original = JSON.stringify(config)

  return {
    id: 'claude-code',

    status: () => ({
      orvane: isRecord(serversOf(config)?.[ORVANE_SERVER_NAME]),
      nativeCount: nativeEntries(config).length,
    }),

    setOrvaneEntry(entry) {
      if (!entry) {
        delete serversOf(config)?.[ORVANE_SERVER_NAME]
        return
      }
      const servers = ensureServers(config, 'user')
      const current = fieldsOf(servers[ORVANE_SERVER_NAME])
      const env = withOwnVariables(current.env, entry.env)
      // The order of the spreads decides who wins: a user's extra field such as `timeout: 9`
      // stays, while our command and arguments replace the old ones.
      servers[ORVANE_SERVER_NAME] = { ...current, type: 'stdio', ...entry, env }
    },

    removeNativeEntries() {
      const entries = nativeEntries(config)
      for (const { scope, name } of entries) delete ensureServers(config, scope)[name]
      return entries
    },

    restoreNativeEntries: (stash) =>
      stash.filter((entry) => {
        if (entry.client !== 'claude-code') return false
        const servers = ensureServers(config, entry.scope)
        if (!Object.hasOwn(servers, entry.name)) servers[entry.name] = entry.value
        // True keeps the entry in the result as not restored. An equal value already under that
        // name counts as restored.
        return !isSameJson(servers[entry.name], entry.value)
      }),

    addNativeEntry(command, args) {
      ensureServers(config, 'user')[NATIVE_NAME] ??= { type: 'stdio', command, args, env: {} }
    },

    save() {
      if (JSON.stringify(config) !== original) writeClaude(file, config)
    },
  }
}

function takeLock(lock: string): boolean {
  const held = statSync(lock, { throwIfNoEntry: false })
  if (held && Date.now() - held.mtimeMs > LOCK_STALE_MS) rmSync(lock, { recursive: true, force: true })
  try {
    // Creating a folder either succeeds or fails with EEXIST, so checking and taking the lock are
    // one step.
    mkdirSync(lock)
    return true
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw cause
  }
}

/** Claude Code rewrites its file under a lock folder; an edit made meanwhile without that lock would be lost. */
export async function withClaudeLock(file: string, work: () => void, clock?: Pick<WaitOptions, 'sleep' | 'now'>) {
  if (!existsSync(file)) return work()
  const lock = `${file}.lock`
  if (!(await waitForCondition(() => takeLock(lock), { ...LOCK_WAIT, ...clock }))) {
    throw new Error(`Claude Code is writing ${file}. Try again in a moment.`)
  }
  try {
    // The callback must be synchronous: the lock is removed as soon as it returns or throws.
    work()
  } finally {
    rmSync(lock, { recursive: true, force: true })
  }
}
