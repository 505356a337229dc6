import { STUDIO_TOOL_NAMES } from '../../../shared/tool-names.ts'

type Said = 'nothing' | 'before a call' | 'last'

/** The user reads a plan on its card. */
const PLANS: ReadonlySet<string> = new Set([STUDIO_TOOL_NAMES.proposePlan, STUDIO_TOOL_NAMES.updatePlan])

/** Keeps what the agents of a run have said last: a turn that ends in silence is sent back. */
export function createSpokenWords() {
  let said: Said = 'nothing'
  /** What had been said before the model's current message: its words do not count when it breaks off. */
  let saidBefore: Said = 'nothing'
  /** The same for its current text, which may turn out to be empty. */
  let saidBeforeText: Said = 'nothing'
  /** The calls that started subagents, by the ids of these. */
  const subagentCalls = new Map<string, string>()
  /** The calls whose subagents have said something since their last tool call. */
  const reported = new Set<string>()

  return {
    said: () => said,
    hasReported: (subagentId: string) => reported.has(subagentCalls.get(subagentId) ?? ''),

    userSpoke() {
      said = 'nothing'
    },
    messageBegins() {
      saidBefore = said
    },
    messageBreaksOff() {
      said = saidBefore
    },
    /** The runtime may hold the words back until the hook at the end of the turn has answered. */
    textBegins() {
      saidBeforeText = said
      said = 'last'
    },
    textIsEmpty() {
      said = saidBeforeText
    },
    /** A text has come whole. */
    textEnds(parentToolUseId?: string) {
      if (parentToolUseId) reported.add(parentToolUseId)
      else said = saidBeforeText = 'last'
    },
    /** A tool call follows on all that was said. */
    toolIsCalled(name: string, parentToolUseId?: string) {
      if (parentToolUseId) reported.delete(parentToolUseId)
      else if (said === 'last' || PLANS.has(name)) said = 'before a call'
    },
    subagentStarts: (subagentId: string, toolUseId = '') => void subagentCalls.set(subagentId, toolUseId),
  }
}
