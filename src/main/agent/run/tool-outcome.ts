import type { AgentEvent, SeenImage } from '../../../shared/agent-events.ts'
import { RESULT_CUT_NOTE } from '../../../shared/chats.ts'
import { cutHead } from '../../../shared/text.ts'
import { VERDICT_PREFIX } from '../../capture/harness-protocol.ts'
import type { ToolResultSummary } from '../../run-hooks.ts'
import type { ToolOutcome } from '../runtime/run-reader.ts'
import type { EditStat } from './run-context.ts'

const PREVIEW_MAX_CHARS = 8000
/** Room for the whole report of a playtest: the chat counts the errors in it, and the latest ones stand at its end. */
const PLAYTEST_PREVIEW_MAX_CHARS = 16_000

function previewOf(text: string): string {
  const max = text.startsWith(VERDICT_PREFIX) ? PLAYTEST_PREVIEW_MAX_CHARS : PREVIEW_MAX_CHARS
  return text.length > max ? cutHead(text, max) + RESULT_CUT_NOTE : text
}

/** Patterns that begin with blanks or span the text would take seconds for some texts. */
function withoutClosingWords(text: string): string {
  const trimmed = text.trimEnd()
  const report = trimmed.endsWith('</usage>') ? trimmed.slice(0, trimmed.lastIndexOf('<usage>')).trimEnd() : trimmed
  const lastLineAt = report.lastIndexOf('\n') + 1
  return /^agentId: *\w+(?: *\(use SendMessage|$)/.test(report.slice(lastLineAt))
    ? report.slice(0, lastLineAt).trimEnd()
    : report
}

/**
 * For the main agent alone, the runtime puts a notice above a subagent's report and an id and figures below. Between
 * them it indents the report, which may quote such lines itself. A report without the notice is not indented.
 */
function withoutFrame(text: string): string {
  const frame = text.search(/^\[Subagent hand-back\]/m)
  if (frame < 0) return withoutClosingWords(text)
  const [, ...lines] = text.slice(frame).split('\n')
  const end = lines.findIndex((line) => !line.startsWith('  '))
  const report = lines.slice(0, end < 0 ? undefined : end).map((line) => line.slice(2))
  return text.slice(0, frame) + report.join('\n')
}

const TOOLS_USED = /^ *<tools-used-before-summary>.*<\/tools-used-before-summary>\s*/m

/** A subagent's own words. */
const reportIn = (text: string) => withoutFrame(text).replace(TOOLS_USED, '')

/** What the runtime writes for the model in place of an empty result, and before a hook's refusal. */
const RUNTIME_NOTES = [/^\(\S+ completed with no output\)$/, /^PreToolUse:\S+ hook error: /]

const withoutRuntimeNotes = (text: string): string => RUNTIME_NOTES.reduce((left, note) => left.replace(note, ''), text)

const NUMBERED_LINE = /^ *\d+→/

/** Script lines that the text shows, if it is a script that was read. */
const countReadLines = (text: string): number =>
  NUMBERED_LINE.test(text) ? text.split('\n').filter((line) => NUMBERED_LINE.test(line)).length : 0

export interface OutcomeContext {
  /** Of the edit that the call applied. */
  editStat?: EditStat
  seenImages: SeenImage[]
  /** Only there the runtime adds notes around the text. Any other text that looks like them comes from the place. */
  isSubagentReport?: boolean
  /** The user stopped the subagent that was asked. */
  stoppedByUser: boolean
}

/** A tool's result as the window shows it and as the accounting counts it. */
export function describeOutcome(
  { toolUseId, parentToolUseId, isError, text }: ToolOutcome,
  { editStat, seenImages, isSubagentReport, stoppedByUser }: OutcomeContext,
): { event: Extract<AgentEvent, { type: 'tool-result' }>; summary: ToolResultSummary } {
  const failed = isError && !stoppedByUser
  const shown = withoutRuntimeNotes(isSubagentReport ? reportIn(text) : text)
  const linesRead = failed ? 0 : countReadLines(text)
  const diffStat = !failed && /^(Applied|Created) /.test(text) ? editStat : undefined
  return {
    event: {
      type: 'tool-result',
      isError: failed,
      preview: previewOf(shown),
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
