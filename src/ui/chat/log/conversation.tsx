import { useMemo } from 'react'
import { useDrawAgainAt } from '../../base/clock.ts'
import { useFields, useStore } from '../../base/store.ts'
import { OfferActionContext, PlanSwitchExitContext, TranscriptActionsContext } from '../../transcript/panel-context.ts'
import { nextPlanningWaitAt, resolveWaitingLive } from '../../transcript/steps/live-status.ts'
import { Transcript } from '../../transcript/turns/transcript.tsx'
import { isTurnInProgress } from '../panel/activity.ts'
import type { ChatController, ChatPanelState } from '../panel/controller.ts'
import { shownPlanMode } from '../panel/panel-state.ts'
import { latestPlanSwitchId } from '../panel/plan-mode.ts'
import { usePacedLog } from './paced-log.ts'
import { PendingPlan, planCopyTextOf, useProgressCard } from './plan-cards.tsx'

/** What the run does between two calls. Undefined while the model writes, since its text shows that. */
function useWaitingLive(panel: ChatController) {
  const { busy, modelReached, activity, waitReason, runStartedAt } = useFields(
    panel,
    'busy',
    'modelReached',
    'activity',
    'waitReason',
    'runStartedAt',
  )
  const elapsed = panel.getActiveElapsed
  const waited = busy && !modelReached && runStartedAt !== undefined ? elapsed(runStartedAt) : Infinity
  const nextAt = nextPlanningWaitAt(waited)
  useDrawAgainAt(nextAt === undefined ? Infinity : Date.now() + nextAt - waited)
  if (activity === false) return undefined
  return resolveWaitingLive({ modelReached, startedAt: runStartedAt, elapsed, activity, waitReason })
}

const planParkedToolUseId = ({ review }: ChatPanelState) =>
  review?.review.kind === 'plan' ? review.toolUseID : undefined

/**
 * The step that waits for the user's decision. A plan waits below its turn and an asset choice beside the run, so
 * neither counts.
 */
const parkedActionToolUseId = ({ review }: ChatPanelState) =>
  review && review.review.kind !== 'plan' && review.review.kind !== 'asset-pick' ? review.toolUseID : undefined

export interface ConversationProps {
  panel: ChatController
  // These stay the same.
  onPickNextStep: (task: string) => void
  onOpenDelegate: (callId: string) => void
  onOpenMemory?: () => void
  onOpenPlanRail: () => void
  onNewChat: () => void
}

/** The chat's rows with all that the panel knows of them. */
export function Conversation(props: ConversationProps) {
  const { panel, onPickNextStep, onOpenDelegate, onOpenMemory, onOpenPlanRail, onNewChat } = props
  const { chatId, log, busy, mutating, connStatus } = useFields(
    panel,
    'chatId',
    'log',
    'busy',
    'mutating',
    'connStatus',
  )
  const { hasLiveText, hasLiveThinking, thinkingStartedAt } = useFields(
    panel,
    'hasLiveText',
    'hasLiveThinking',
    'thinkingStartedAt',
  )
  const inProgress = useStore(panel, isTurnInProgress)
  const planModeOn = useStore(panel, shownPlanMode)

  const actions = useMemo(
    () => ({ onPickNextStep, onOpenDelegate, onOpenMemory, getActiveElapsed: panel.getActiveElapsed }),
    [panel, onPickNextStep, onOpenDelegate, onOpenMemory],
  )
  const latestSwitchId = useMemo(() => latestPlanSwitchId(log), [log])
  const planSwitch = useMemo(
    () => ({ latestSwitchId, planModeOn, onExit: () => void panel.togglePlanMode(false) }),
    [panel, latestSwitchId, planModeOn],
  )
  const offers = useMemo(() => ({ onNewChat }), [onNewChat])

  return (
    <TranscriptActionsContext value={actions}>
      <PlanSwitchExitContext value={planSwitch}>
        <OfferActionContext value={offers}>
          <Transcript
            log={usePacedLog(log, busy)}
            agentBusy={inProgress}
            undoDisabled={busy || mutating || connStatus !== 'connected'}
            firstUndoableIndex={useStore(panel, panel.firstUndoableIndex)}
            onUndo={panel.askToUndo}
            live={{ store: panel.live, hasText: hasLiveText, hasThinking: hasLiveThinking, thinkingStartedAt }}
            waitingLive={useWaitingLive(panel)}
            planParkedToolUseId={useStore(panel, planParkedToolUseId)}
            parkedActionToolUseId={useStore(panel, parkedActionToolUseId)}
            checklist={useProgressCard(panel, inProgress)}
            planFooter={<PendingPlan panel={panel} onViewPlan={onOpenPlanRail} />}
            planCopyFallback={useStore(panel, planCopyTextOf)}
            chatId={chatId}
          />
        </OfferActionContext>
      </PlanSwitchExitContext>
    </TranscriptActionsContext>
  )
}
