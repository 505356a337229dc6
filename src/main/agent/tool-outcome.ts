import type { AgentEvent, SeenImage } from '../../shared/agent-events.ts'
import { cutHead } from '../../shared/text.ts'
import type { ToolResultSummary } from './core-state.ts'
import type { EditStat } from './run-context.ts'
import type { ToolOutcome } from './run-reader.ts'

const PREVIEW_MAX_CHARS = 8000

/** What the runtime adds to a subagent's report for the main agent alone. */
const TRAILERS = [/<usage>[\s\S]*<\/usage>\s*$/, /agentId: *\w+ *\(use SendMessage/]

/** The blanks in front are cut by hand: a pattern that begins with them takes seconds for a text of many blanks. */
const withoutTrailers = (text: string): string =>
  TRAILERS.reduce((rest, trailer) => {
    const start = rest.search(trailer)
    return start < 0 ? rest : rest.slice(0, start).trimEnd()
  }, text)

const NUMBERED_LINE = /^ *\d+→/

/** Script lines that the text shows, if it is a script that was read. */
const countReadLines = (text: string): number =>
  NUMBERED_LINE.test(text) ? text.split('\n').filter((line) => NUMBERED_LINE.test(line)).length : 0

export interface OutcomeContext {
  /** Of an edit that was applied since the last result. */
  editStat?: EditStat
  seenImages: SeenImage[]
  /** The user stopped the subagent that was asked. */
  stoppedByUser: boolean
}

/** A tool's result as the window shows it and as the accounting counts it. */
export function describeOutcome(
  { toolUseId, parentToolUseId, isError, text }: ToolOutcome,
  { editStat, seenImages, stoppedByUser }: OutcomeContext,
): { event: Extract<AgentEvent, { type: 'tool-result' }>; summary: ToolResultSummary } {
  const failed = isError && !stoppedByUser
  const shown = withoutTrailers(text)
  const linesRead = failed ? 0 : countReadLines(text)
  const diffStat = !failed && /^(Applied|Created) /.test(text) ? editStat : undefined
  return {
    event: {
      type: 'tool-result',
      isError: failed,
      preview: shown.length > PREVIEW_MAX_CHARS ? `${cutHead(shown, PREVIEW_MAX_CHARS)}\n…[truncated]` : shown,
      ...(diffStat && { diffStat }),
      ...(toolUseId && { toolUseId }),
      ...(parentToolUseId && { parentToolUseId }),
      ...(seenImages.length > 0 && { seenImages }),
      ...(stoppedByUser && { stoppedByUser }),
    },
    summary: {
      ok: !failed,
      ...(failed && { errorText: text }),
      ...(linesRead > 0 && { linesRead }),
      ...(diffStat && {
        diffStat: { added: diffStat.added, removed: diffStat.removed },
        editCount: diffStat.editCount,
      }),
    },
  }
}
