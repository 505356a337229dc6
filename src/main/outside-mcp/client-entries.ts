// The MCP server entries in the configuration files of Claude Code and Codex.
import { readFileSync } from 'node:fs'
import { errorMessage } from '../../shared/outcome.ts'
import { entriesOf } from '../../shared/outside-data.ts'

export const ORVANE_SERVER_NAME = 'orvane'
export const NATIVE_NAME = 'roblox-studio'

export interface OrvaneServerEntry {
  command: string
  args: string[]
  env: Record<string, string>
}

export const ORVANE_VARIABLES = ['ORVANE_MCP_SOCKET', 'ORVANE_APP_BUNDLE_ID']

/** The environment of our entry with our own variables set anew, and those that the user added. */
export const withOwnVariables = (current: unknown, own: OrvaneServerEntry['env']): Record<string, unknown> => ({
  ...Object.fromEntries(entriesOf(current).filter(([name]) => name in own || !ORVANE_VARIABLES.includes(name))),
  ...own,
})

export interface StashedClaudeEntry {
  client: 'claude-code'
  scope: 'user' | { project: string }
  name: string
  value: unknown
}

export interface StashedCodexEntry {
  client: 'codex'
  name: string
  raw: string
}

/** An entry for Studio's own MCP server that was taken out of a client's file, with all that is needed to put it back. */
export type StashedNativeEntry = StashedClaudeEntry | StashedCodexEntry

/** One client's configuration file, read when it is opened. The operations change it in memory only. */
export interface ClientFile {
  id: StashedNativeEntry['client']
  status(): { orvane: boolean; nativeCount: number }
  /** What the user has added to our entry stays. Without an entry, ours is removed. */
  setOrvaneEntry(entry?: OrvaneServerEntry): void
  /** Returns the removed entries. */
  removeNativeEntries(): StashedNativeEntry[]
  /** Puts back this client's entries of the stash, and returns those whose name now belongs to another entry. */
  restoreNativeEntries(stash: StashedNativeEntry[]): StashedNativeEntry[]
  addNativeEntry(command: string, args: string[]): void
  /** Writes the file if its content changed. */
  save(): void
}

const isStudioCommand = (value: unknown): boolean =>
  typeof value === 'string' && /(?:^|[\\/])studiomcp(?:\.exe)?[\\/]*$/i.test(value.trim())

export const isNativeStudioMcp = (command: unknown, args: unknown): boolean =>
  isStudioCommand(command) || (Array.isArray(args) && args.some(isStudioCommand))

export const isSameJson = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)

/** Fails on bytes that are not UTF-8: writing the text back would replace them. */
export function readClientText(file: string): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(readFileSync(file))
  } catch (cause) {
    throw new Error(`Could not read ${file}: ${errorMessage(cause)}`, { cause })
  }
}
