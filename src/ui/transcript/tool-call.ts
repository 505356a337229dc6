import { fieldsOf, trimmedText } from '../../shared/outside-data.ts'
import type { LogEntry } from './log-entry.ts'

/** The row of a tool call, as far as its wording reads it: the tool's name and what the model gave it. */
export type ToolCall = Pick<LogEntry, 'text' | 'toolInput'>

const SERVER = /^mcp__(?:.*__)?/

/** The tool's own name, whichever server offers it. */
export const toolOf = (call: Pick<ToolCall, 'text'>): string => call.text.replace(SERVER, '')

export const toolInput = (call: Pick<ToolCall, 'toolInput'>): Record<string, unknown> => fieldsOf(call.toolInput)

/** The input's text under this key; undefined when it is blank or no text. */
export const str = (call: Pick<ToolCall, 'toolInput'>, key: string): string | undefined =>
  trimmedText(toolInput(call)[key]) || undefined

/** The last name of a path such as "game.Workspace.Door". */
export const baseName = (path: string): string => path.slice(path.lastIndexOf('.') + 1) || path
