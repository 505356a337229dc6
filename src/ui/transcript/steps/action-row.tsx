/*
 * Chooses how a settled tool call is drawn. ActionRow tests the special outcomes first, each with
 * an early return: a subagent's task, a call that was discarded, one whose outcome is unknown, and
 * answered questions. What remains is either an edit card, when a diff can be had, or the ordinary
 * row with its label, detail and thumbnails.
 */
import { CALL_DISCONNECTED } from '../../../shared/chats.ts'
import { parseAskQuestionResultText } from '../../../shared/questions.ts'
import { AssetRowThumbs } from '../assets/asset-row-thumbs.tsx'
import { outcomeOf, rejectionNoteOf } from '../call-outcome.ts'
import { AskQuestionAnswersCard } from '../cards/answers-card.tsx'
import { PlanSwitchStepExit } from '../cards/plan-mode-marker.tsx'
import { editDiffOf } from '../edits/edit-preview.ts'
import { EditPreviewCard } from '../edits/edit-preview-card.tsx'
import { SeenImages } from '../media/seen-images.tsx'
import { str } from '../tool-call.ts'
import { ActionDetail } from './action-detail.tsx'
import { ActionGlyph, ActionRowLabel, ActionTarget } from './action-label.tsx'
import { type ActionOp, isDiscarded } from './action-op.ts'
import styles from './action-row.module.css'
import { assetThumbIds } from './asset-thumbs.ts'
import { DelegateRow } from './delegate-row.tsx'
import { FileIcon } from './row-icons.tsx'
import { StepBody, StepRow, TranscriptPeekStep, Words } from './step-row.tsx'
import { changeKindOf, showsAsFailed } from './tools.ts'
import { attemptedAction } from './verbs.ts'
import { callNoun } from './wording.ts'

/** One settled tool call. */
export function ActionRow({ op }: { op: ActionOp }) {
  // Comes before the test for discarded calls because DelegateRow shows a stopped task itself and
  // keeps its steps within reach.
  if (op.category === 'delegate') return <DelegateRow op={op} />
  if (isDiscarded(op)) return <DiscardedRow op={op} />
  if (outcomeOf(op.result) === 'unknown') return <UnknownOutcomeRow op={op} />
  // An answer that cannot be parsed, such as an error, goes on to the ordinary row.
  if (op.tool === 'ask_question' && op.result && parseAskQuestionResultText(op.result.text)) {
    return (
      <StepBody>
        <AskQuestionAnswersCard toolInput={op.call.toolInput} resultText={op.result.text} />
      </StepBody>
    )
  }
  // A playtest with a playFailure did its work even if its checks did not pass. It must not count
  // as failed here, since ActionRowLabel shows the playFailure text only for calls that are not.
  const failed = showsAsFailed(op.tool, op.result?.toolError) && !op.playFailure
  const seen = <SeenImages images={op.result?.seenImages} />

  // Without a diff the edit falls through to the ordinary row, where ActionDetail says that none
  // was recorded.
  const diff = op.expandable === 'edit' && editDiffOf(op.call, op.result)
  if (diff) {
    return (
      <>
        <EditPreviewCard
          diff={diff}
          name={str(op.call, 'target_file') ?? op.target}
          scriptClass={str(op.call, 'class_name')}
          {...op.result?.diffStat}
        />
        {seen}
      </>
    )
  }
  // Thumbnails go below the row and take the place of the seen images, which stand at its end only
  // when there are no asset ids. A switch to plan mode uses that end for its exit instead.
  const assetIds = assetThumbIds(op)
  return (
    <>
      <TranscriptPeekStep
        glyph={<ActionGlyph op={op} />}
        body={op.expandable && <ActionDetail op={op} />}
        end={
          op.tool === 'enter_plan_mode' ? <PlanSwitchStepExit switchId={op.call.id} /> : assetIds.length === 0 && seen
        }
      >
        <ActionRowLabel op={op} failed={failed} />
      </TranscriptPeekStep>
      <StepThumbs ids={assetIds} />
    </>
  )
}

/** Small pictures of the assets that a step was about. */
export const StepThumbs = ({ ids }: { ids: number[] }) =>
  ids.length > 0 && (
    <StepBody>
      <AssetRowThumbs ids={ids} />
    </StepBody>
  )

/** A call that went to Studio and whose answer never came. */
const UnknownOutcomeRow = ({ op }: { op: ActionOp }) => (
  <StepRow glyph={<ActionGlyph op={op} />}>
    <Words lead={`Interrupted ${attemptedAction(op.verb)}`} detail={<ActionTarget op={op} />} />
    <span className={styles.unknown}>· {changeKindOf(op.tool) ? 'may have been applied' : 'outcome unknown'}</span>
  </StepRow>
)

/** A call that the user turned down, or that a stop cut off. */
function DiscardedRow({ op }: { op: ActionOp }) {
  // A disconnected call is told apart by its exact result text.
  const cutOff = op.result?.text === CALL_DISCONNECTED
  const note = op.result && rejectionNoteOf(op.result)
  // An undefined note means a plain refusal. An empty note still reads "Requested changes", but
  // the paragraph below is left out.
  const lead = cutOff ? 'Cancelled' : note === undefined ? 'Discarded' : 'Requested changes'
  return (
    <>
      <StepRow glyph={<FileIcon tool={op.tool} />}>
        <Words
          lead={lead}
          detail={<s className={styles.discarded}>{callNoun(op) ?? <ActionTarget op={op} />}</s>}
          calm
        />
      </StepRow>
      {note && (
        <StepBody>
          <p className={styles.note}>{note}</p>
        </StepBody>
      )}
    </>
  )
}
