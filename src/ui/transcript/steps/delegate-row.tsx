/*
 * Draws the row of a task given to a subagent in one of three states: working, stopped or
 * finished. The state follows from the result and from whether the transcript is live, and in each
 * of them a press opens the subagent by the call's id.
 */
import { useContext } from 'react'
import { countOf } from '../../../shared/text.ts'
import { useTickingNow } from '../../base/clock.ts'
import { formatDuration } from '../../base/durations.ts'
import { IconSubagents } from '../../base/icons.tsx'
import { AgentWorkingOrb } from '../../effects/orb/agent-working-orb.tsx'
import { TranscriptActionsContext, TranscriptLiveContext } from '../panel-context.ts'
import { countSteps, lastNestedActivity } from '../subagents/delegations.ts'
import { type ActionOp, isDiscarded } from './action-op.ts'
import { Shimmer, StepButton, Words } from './step-row.tsx'
import { failedActionVerb } from './verbs.ts'

const GLYPH = <IconSubagents size={13} />

/** A task handed to a subagent; pressing it shows the subagent's own steps. */
export function DelegateRow({ op }: { op: ActionOp }) {
  const { onOpenDelegate } = useContext(TranscriptActionsContext)
  const isLive = useContext(TranscriptLiveContext)
  const { call, result, subEntries = [], target, verb } = op
  // Without a result in a transcript that is no longer live, the task counts as stopped, not as
  // working.
  const active = isLive && !result
  const now = useTickingNow(active)

  const stepsText = countOf(countSteps(subEntries), 'step')
  // Never below zero, even if the end is stamped earlier than the call.
  const lasted = (end: number) => formatDuration(Math.max(0, end - call.createdAt))
  const open = () => onOpenDelegate?.(call.id)

  if (active) {
    // Parts that are empty or missing are filtered out, so no separator is left dangling.
    const detail = [target, stepsText, lasted(now), lastNestedActivity(subEntries)]
    return (
      <StepButton glyph={<AgentWorkingOrb state="weaving" />} onClick={open}>
        <Shimmer>
          <Words lead="Working on" detail={detail.filter(Boolean).join(' · ')} />
        </Shimmer>
      </StepButton>
    )
  }
  // Tested before toolError, so a task that the user stopped does not read as failed.
  if (!result || isDiscarded(op) || result.stoppedByUser) {
    return (
      <StepButton glyph={GLYPH} onClick={open}>
        <Words lead="Stopped" detail={`· ${target} · ${stepsText}`} calm />
      </StepButton>
    )
  }
  return (
    <StepButton glyph={GLYPH} onClick={open}>
      <Words
        lead={result.toolError ? failedActionVerb(verb) : verb.done}
        detail={[target, stepsText, lasted(result.createdAt)].join(' · ')}
      />
    </StepButton>
  )
}
