import { memo, type ReactNode } from 'react'
import { AssetIdPreview } from '../assets/asset-id-preview.tsx'
import type { LiveTurnState } from '../live-stream.ts'
import { isCompactRequest, type LogEntry } from '../log-entry.ts'
import { MediaStrip } from '../media/media-strip.tsx'
import { StreamedMessage } from '../message/streamed-message.tsx'
import type { LiveStatus } from '../steps/live-status.ts'
import { StepRow, Words } from '../steps/step-row.tsx'
import { TranscriptSteps } from '../steps/transcript-steps.tsx'
import styles from './agent-turn.module.css'
import { type AgentGroup, buildTurnCopyText } from './log-groups.ts'
import { SuggestionCard } from './suggestion-card.tsx'
import { TurnFooter } from './turn-footer.tsx'
import { shapeOfTurn, workedMs } from './turn-shape.ts'
import { WorkedForSteps } from './worked-for-steps.tsx'

/** What only the newest turn of a chat needs. Older turns are drawn without it, since it changes often. */
export interface NewestTurn {
  inProgress: boolean
  live?: LiveTurnState
  /** What the run waits for between two calls. */
  waitingLive?: LiveStatus
  planParkedToolUseId?: string
  /** A call that waits for the user's word, other than a proposed plan. */
  parkedActionToolUseId?: string
  /** The checklist or plan that the agent works through, as a card. */
  checklist?: ReactNode
  /** Stands under the turn once the agent does nothing more in it. */
  planFooter?: ReactNode
  /** What is copied of a turn that says nothing itself. */
  planCopyFallback?: string
}

interface AgentTurnProps {
  turn: AgentGroup
  newest?: NewestTurn
  chatId?: string
}

const NO_ROWS: LogEntry[] = []

/** Everything the agent did between two messages: its work in steps, then its answer. */
export const AgentTurn = memo(function AgentTurn({ turn, newest, chatId }: AgentTurnProps) {
  const { block, continued, modelId } = turn
  const { inProgress = false, live, waitingLive, planParkedToolUseId, parkedActionToolUseId, checklist } = newest ?? {}
  // Next steps are of use only under the newest turn.
  const rows = newest ? block : block.filter(({ kind }) => kind !== 'suggest-next-steps')
  const shape = shapeOfTurn(rows, {
    inProgress,
    continued,
    worksOn: checklist !== undefined || waitingLive?.statusKey.startsWith('activity:') === true,
    planParkedToolUseId,
    parkedActionToolUseId,
  })
  const { work, children, reply, media, notices, stoppedAt } = shape
  const lastRow = block.at(-1)
  const generating = inProgress && !reply && notices.length === 0
  // Also while the model is silent after its text: the orb shows that the run is not over.
  const streamsOn = reply && inProgress && notices.length === 0
  // A requested compaction is one line, without a "Worked for" head or a footer.
  const onlyCompacts = work.length === 1 && isCompactRequest(work[0])

  return (
    <article className={styles.turn} aria-label="Orvane">
      {onlyCompacts && <TranscriptSteps entries={work} generating={generating} />}
      {!onlyCompacts && (work.length > 0 || generating) && (
        <WorkedForSteps
          inProgress={inProgress}
          durationMs={workedMs(block, work, stoppedAt ?? reply?.createdAt ?? work.at(-1)?.createdAt ?? 0)}
          stopped={stoppedAt !== undefined}
          cutOff={shape.cutOff}
          keepOpen={
            turn.goesOn ||
            shape.failed ||
            work.some(({ toolUseId }) => toolUseId && toolUseId === parkedActionToolUseId)
          }
        >
          <TranscriptSteps
            entries={work}
            childrenByParent={children}
            generating={generating}
            waitingLive={waitingLive}
            live={generating ? live : undefined}
            parkedActionToolUseId={parkedActionToolUseId}
          />
        </WorkedForSteps>
      )}
      {checklist}
      {reply && (
        <div className={styles.reply}>
          <StreamedMessage text={reply.text} animate={reply.live && !reply.streamed} revealId={reply.id} />
          <MediaStrip rows={media} />
        </div>
      )}
      {reply && shape.ended && <AssetIdPreview text={reply.text} />}
      {streamsOn && <TranscriptSteps entries={NO_ROWS} generating live={live} />}
      {shape.suggestions.map((row) => (
        <SuggestionCard key={row.id} row={row} disabled={inProgress} />
      ))}
      {notices.map((row) => (
        <p key={row.id} className={styles.notice}>
          {row.text}
        </p>
      ))}
      {shape.endsSilently && !checklist && (
        <StepRow flush>
          <Words lead="Finished" calm />
        </StepRow>
      )}
      {!inProgress && newest?.planFooter}
      {!inProgress && !continued && !onlyCompacts && lastRow && (
        <TurnFooter
          copyText={buildTurnCopyText(block, newest?.planCopyFallback)}
          createdAt={lastRow.createdAt}
          modelId={modelId}
          chatId={chatId}
        />
      )}
    </article>
  )
})
