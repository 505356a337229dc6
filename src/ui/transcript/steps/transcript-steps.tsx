import { memo, useContext, useMemo, useState, useSyncExternalStore } from 'react'
import { countOf } from '../../../shared/text.ts'
import { useDrawAgainAt } from '../../base/clock.ts'
import { useStore } from '../../base/store.ts'
import { Button } from '../../controls/button.tsx'
import { AgentWorkingOrb } from '../../effects/orb/agent-working-orb.tsx'
import { hasLiveThought, type LiveStreamStore, type LiveTurnState } from '../live-stream.ts'
import type { LogEntry } from '../log-entry.ts'
import { MediaCard } from '../media/media-strip.tsx'
import { MessageBody } from '../message/message-body.tsx'
import { StreamedMessage } from '../message/streamed-message.tsx'
import { TranscriptActionsContext, TranscriptLiveContext } from '../panel-context.ts'
import { reorderStrandedToolResults } from '../tool-results.ts'
import { ActionGlyph, RunningActionLabel } from './action-label.tsx'
import { type ActionOp, actionsOf, type RunItem } from './action-op.ts'
import { computeLiveActionQueue, firstStepAtWork, settledCount, splitRun } from './live-queue.ts'
import { type LiveStatus, statusOfCall, WRITING } from './live-status.ts'
import { LiveStatusLine } from './live-status-line.tsx'
import { SettledRun } from './settled-run.tsx'
import { buildTranscriptSteps, type ChildRows, type TranscriptStep } from './step-model.ts'
import { Shimmer, StepBody, StepRow, Words } from './step-row.tsx'
import { LiveThought } from './thoughts.tsx'
import { LONG_PROGRESS_TOOLS } from './tools.ts'
import styles from './transcript-steps.module.css'

/** The most steps that a running turn shows unasked. */
const LIVE_STEP_WINDOW = 60
const TICK_MS = 1000

interface TranscriptStepsProps {
  entries: LogEntry[]
  /** The turn still works. */
  generating: boolean
  /** What the run waits for, shown while nothing else goes on. */
  waitingLive?: LiveStatus
  /** What streams in right now. */
  live?: LiveTurnState
  childrenByParent?: ChildRows
  /** The call that waits for the user's word. */
  parkedActionToolUseId?: string
}

/** The work of a turn, step by step, with what goes on right now at its end. */
export function TranscriptSteps({
  entries,
  generating,
  waitingLive,
  live,
  childrenByParent,
  parkedActionToolUseId,
}: TranscriptStepsProps) {
  const { getActiveElapsed } = useContext(TranscriptActionsContext)
  const [showsAll, setShowsAll] = useState(false)
  const steps = useMemo(
    () => buildTranscriptSteps(reorderStrandedToolResults(entries), childrenByParent),
    [entries, childrenByParent],
  )
  const last = steps.at(-1)
  const atWork = generating ? steps.slice(firstStepAtWork(steps)) : []
  const run = atWork.flatMap((step) => (step.kind === 'run' ? step.items : []))
  const thinks = live !== undefined && hasLiveThought(live)
  const { op, isParked } = useLiveCall(run, thinks || live?.hasText === true, parkedActionToolUseId)

  const statusNow = (): LiveStatus | undefined => {
    if (op) return statusOfCall(op, getActiveElapsed(op.call.createdAt), isParked)
    const showsItself = actionsOf(run).some(({ category, result }) => category === 'delegate' && !result)
    if (!generating || thinks || showsItself || last?.kind === 'compaction') return undefined
    return live?.hasText ? WRITING : (waitingLive ?? WRITING)
  }
  const status = statusNow()
  const hidden = generating && !showsAll ? Math.max(0, steps.length - LIVE_STEP_WINDOW) : 0
  return (
    <TranscriptLiveContext value={generating}>
      <div className={styles.steps}>
        {hidden > 0 && (
          <Button kind="ghost" size="small" className={styles.earlier} onClick={() => setShowsAll(true)}>
            Show {countOf(hidden, 'earlier step')}
          </Button>
        )}
        {steps.slice(hidden).map((step) => (
          <Step
            key={keyOf(step)}
            step={step}
            isAtWork={atWork.includes(step)}
            liveCall={op}
            isParked={isParked}
            isLatest={step === last && generating}
          />
        ))}
        {live?.hasText && (
          <div className={styles.note}>
            <LiveReplyText store={live.store} said={last?.kind === 'note' ? last.entry.text : ''} />
          </div>
        )}
        {/* There is always one last line, so that nothing jumps when a call, a thought or a text begins or ends. */}
        {thinks && <LiveThought store={live.store} startedAt={live.thinkingStartedAt} />}
        {status && <LiveStatusLine status={status} hideOrb={thinks} />}
      </div>
    </TranscriptLiveContext>
  )
}

/**
 * The text that streams in right now. Only this view is drawn again for it. After a reminder to check its work, the
 * agent often begins by repeating its last text, `said`. The new text is hidden until it differs from that.
 */
function LiveReplyText({ store, said }: { store: LiveStreamStore; said: string }) {
  const text = useSyncExternalStore(store.subscribe, store.getText)
  return !said.startsWith(text.trim()) && <MessageBody text={text} />
}

function keyOf(step: TranscriptStep): string {
  if (step.kind !== 'run') return step.entry.id
  const [first] = step.items
  return first?.kind === 'action' ? first.op.call.id : (first?.entry.id ?? '')
}

/** The call of a run that shows as live; looked for again when its tool is done, and when time alone changes it. */
function useLiveCall(run: RunItem[], modelWrites: boolean, parkedActionToolUseId?: string) {
  useStore(settledCount, (count) => run.length > 0 && count)
  const { liveIdx, leaveAt } = computeLiveActionQueue(run)
  const item = run[liveIdx]
  // Once the model writes again its last call is done, even if it has only just been seen.
  const op = item?.kind === 'action' && !(modelWrites && item.op.result) ? item.op : undefined
  const isParked = parkedActionToolUseId !== undefined && op?.call.toolUseId === parkedActionToolUseId
  const growsOlder = op && !op.result && !isParked && LONG_PROGRESS_TOOLS.has(op.tool)
  useDrawAgainAt(growsOlder ? Date.now() + TICK_MS : op ? leaveAt : Infinity)
  return { op, isParked }
}

interface RunProps {
  /** Some of its calls may still run. */
  isAtWork: boolean
  /** The call that shows in the status line below, in this run or another. */
  liveCall?: ActionOp
  /** A call waits for the user's decision, and later calls that change the place wait for that call. */
  isParked: boolean
}

interface StepProps extends RunProps {
  step: TranscriptStep
  /** The turn still works, and nothing has followed this step yet. */
  isLatest: boolean
}

function Step({ step, isLatest, ...run }: StepProps) {
  switch (step.kind) {
    case 'run':
      return <RunStep items={step.items} {...run} />
    case 'note':
      return <Note entry={step.entry} isRemark={!isLatest} />
    case 'screenshot':
    case 'motion':
      return (
        <StepBody>
          <MediaCard entry={step.entry} />
        </StepBody>
      )
    case 'compaction':
      return isLatest ? (
        <StepRow glyph={<AgentWorkingOrb state="weaving" />}>
          <Shimmer>
            <Words lead="Compacting" detail="conversation" />
          </Shimmer>
        </StepRow>
      ) : (
        <StepRow>
          <Words lead="Compacted" detail="conversation" />
        </StepRow>
      )
    // The suggested steps are cards under the turn's reply.
    case 'suggest':
      return null
  }
}

/** The latest text may still turn out to be the answer. It is a remark once work has followed it. */
const Note = memo(function Note({ entry, isRemark }: { entry: LogEntry; isRemark: boolean }) {
  return (
    <div className={styles.note} data-remark={isRemark}>
      <StreamedMessage text={entry.text} animate={entry.live && !entry.streamed} revealId={entry.id} />
    </div>
  )
})

/** What is done, and what runs beside the live call. */
function RunStep({ items, isAtWork, liveCall, isParked }: RunProps & { items: RunItem[] }) {
  const { done, beside } = isAtWork ? splitRun(items, liveCall) : { done: items, beside: [] }
  return (
    <>
      {done.length > 0 && <SettledRun items={done} />}
      {!isParked &&
        beside.map((op) => (
          <StepRow key={op.call.id} glyph={<ActionGlyph op={op} />}>
            <RunningActionLabel op={op} />
          </StepRow>
        ))}
    </>
  )
}
