// The MCP server entries in the configuration files of Claude Code and Codex.
import { readFileSync } from 'node:fs'
import { errorMessage } from '../../shared/outcome.ts'

export const ORVANE_SERVER_NAME = 'orvane'
export const NATIVE_NAME = 'roblox-studio'

export interface OrvaneServerEntry {
  command: string
  args: string[]
  env: Record<string, string>
}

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

/** One client's configuration file. Every operation reads it anew and writes it only when its content changes. */
export interface ClientFile {
  id: StashedNativeEntry['client']
  isDetected(): boolean
  status(): { orvane: boolean; nativeCount: number }
  /** Without an entry, ours is removed. */
  setOrvaneEntry(entry?: OrvaneServerEntry): void
  /** `beforeRemove` gets the entries while the file still has them. */
  removeNativeEntries(beforeRemove: (entries: StashedNativeEntry[]) => void): void
  /** Puts back this client's entries of the stash, and returns those whose name now belongs to another entry. */
  restoreNativeEntries(stash: StashedNativeEntry[]): StashedNativeEntry[]
  addNativeEntry(command: string, args: string[]): void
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
