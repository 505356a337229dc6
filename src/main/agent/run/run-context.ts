import { CALL_STOPPED } from '../../../shared/chats.ts'
import { isCompleted } from '../../../shared/checklist.ts'
import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { STUDIO_TOOL_NAMES } from '../../../shared/tool-names.ts'
import type { MotionStore } from '../../stores/motion-clips.ts'
import type { ScreenshotStore } from '../../stores/screenshots.ts'
import { applyProposedEdit, type MadeEdit, type ScriptEditProposal } from '../../studio/script-edits.ts'
import { checkPlaceUnchanged, linkToWindow } from '../../studio/studio-windows.ts'
import type { ToolServerContext } from '../../tools/tool-context.ts'
import { errorResult } from '../../tools/tool-result.ts'
import type { VerificationTracker } from '../checks/verification.ts'
import { RETRY_SUMMARY_SUFFIX } from '../checks/verification-reasons.ts'
import type { Checklists } from '../control/checklists.ts'
import type { EditHistory } from '../control/edit-history.ts'
import type { PlanMode } from '../control/plan-mode.ts'
import { PLAY_CONFLICT, type PlayOwnership } from '../control/play-ownership.ts'
import type { ActiveRun, CoreState } from '../core-state.ts'
import type { RunReader } from '../runtime/run-reader.ts'
import type { ManifestCache } from './manifest-cache.ts'

export interface RunContextOptions
  extends Pick<
    ToolServerContext,
    'provider' | 'model' | 'memory' | 'console' | 'registerActiveSkill' | 'getRunAttachments' | 'trackCall'
  > {
  state: CoreState
  run: ActiveRun
  play: PlayOwnership
  planMode: PlanMode
  checklists: Checklists
  history: EditHistory
  manifests: Pick<ManifestCache, 'outdate'>
  verification: VerificationTracker
  screenshots: Pick<ScreenshotStore, 'saveUiScreenshot'>
  motionClips: Pick<MotionStore, 'saveMotionGif'>
  reader: Pick<RunReader, 'finalTextFresh'>
  /** How long the run has been going. */
  elapsedMs(): number
}

/** The lines that an applied edit changed, told with the result of its call. */
export interface EditStat {
  targetFile: string
  added: number
  removed: number
  editCount: number
}

/** What one run gives its tools, over all of its queries, and what they leave behind for it. */
export function createRunContext({
  state,
  run,
  play,
  planMode,
  checklists,
  history,
  manifests,
  verification,
  screenshots,
  motionClips,
  reader,
  elapsedMs,
  ...given
}: RunContextOptions) {
  const findings = new Map<string, Record<string, unknown>>()
  const editStats: EditStat[] = []
  let hasSharedUiScreenshotThisRun = false
  let hasSuggested = false

  /** An edit under a standing permission may reach the front of the queue long after it was allowed. */
  function objection(): string | undefined {
    if (state.runGone(run)) return CALL_STOPPED
    if (!state.studio) return 'Studio is disconnected'
    return play.playModeConflict(run, STUDIO_TOOL_NAMES.editScript) ? PLAY_CONFLICT : undefined
  }

  async function placeObjection({ placeId }: ScriptEditProposal): Promise<string | undefined> {
    const place = await checkPlaceUnchanged(state, placeId)
    return place.ok ? undefined : place.error
  }

  const applyProposal = (proposal: ScriptEditProposal): Promise<Outcome<MadeEdit>> =>
    state.queueEdit(async () => {
      const { studio } = state
      if (!studio) return refuse('Studio is disconnected')
      return applyProposedEdit(
        linkToWindow(studio, proposal.placeId, run.abort.signal),
        proposal,
        async () => objection() ?? (await placeObjection(proposal)) ?? objection(),
      )
    })

  function nextStepsBlocker(): string | undefined {
    const open = checklists.items(run.planKey).filter((item) => !isCompleted(item)).length
    if (open > 0) {
      return `${open} checklist item${open === 1 ? ' is' : 's are'} still open. Finish them before suggesting next steps.`
    }
    const owed = verification.demandVerification(elapsedMs())
    if (owed) {
      return `${owed.replace(RETRY_SUMMARY_SUFFIX, '')} Then write your final message and suggest next steps.`
    }
    if (reader.finalTextFresh) return undefined
    return 'Write your final message to the user first (after your last tool call, not before), then call suggest_next_steps as the very last thing you do.'
  }

  const context: ToolServerContext = {
    ...given,
    runId: run.id,
    windowId: run.windowId,
    signal: run.abort.signal,
    edits: {
      applyProposal,
      onApplied(applied, lines) {
        history.add(run.id, applied, () => verification.editUndone(applied))
        const editCount = applied.kind === 'create' ? 1 : applied.edits.length
        editStats.push({ targetFile: applied.targetFile, ...lines, editCount })
      },
    },
    chat: {
      onSetTaskList: (items) => checklists.set(run, items),
      getActivePlanStepCount: () => planMode.getActivePlanStepCount(run.planKey),
      onPlanProgress: (update) => state.emitReview(run.id, { type: 'plan-progress', ...update }),
      nextStepsBlocker,
      onSuggestNextSteps(tasks) {
        hasSuggested = true
        state.emitReview(run.id, { type: 'suggest-next-steps', tasks })
      },
      onShowResult: (value) => state.emitReview(run.id, { type: 'show-result', ...value }),
      onOfferAction: (action) => state.emitReview(run.id, { type: 'offer-action', action }),
      async showScreenshot({ label, image: { base64, mimeType } }) {
        const { id } = await screenshots.saveUiScreenshot(base64, mimeType)
        state.emitReview(run.id, { type: 'ui-screenshot', label, screenshotId: id, mimeType })
      },
      hasSharedUiScreenshotThisRun: () => hasSharedUiScreenshotThisRun,
      markSharedUiScreenshotThisRun() {
        hasSharedUiScreenshotThisRun = true
      },
      saveMotionGif: motionClips.saveMotionGif,
      onUiMotion: (clip) => state.emitReview(run.id, { type: 'ui-motion', ...clip }),
    },
    onFindings: (toolUseId, found) => findings.set(toolUseId, found),
    onShapeEvent: (kind, extra) => state.account((hooks) => hooks.onShapeEvent(kind, extra)),
    onPlaceChange: manifests.outdate,
    unchangedSinceLastRun: (tool) => verification.unchangedSinceLastRun(tool),
    leavePlayToUser: () => play.leaveToUser(run),
    wrapHandler: (tool, handler) => play.wrapHandler(run, tool, handler, errorResult),
  }

  // Each `take…` returns its value once and clears it.
  return {
    context,
    /** The counts of the edit that this result reports. Subagents edit side by side, so the newest may be another's. */
    takeEditStat(resultText: string) {
      const index = editStats.findLastIndex(({ targetFile }) => resultText.includes(` ${targetFile} (+`))
      return index < 0 ? undefined : editStats.splice(index, 1)[0]
    },
    takeFindings(toolUseId: string) {
      const found = findings.get(toolUseId)
      findings.delete(toolUseId)
      return found
    },
    /** True after next steps were suggested. */
    takeSuggested() {
      const had = hasSuggested
      hasSuggested = false
      return had
    },
  }
}

export type RunContext = ReturnType<typeof createRunContext>
