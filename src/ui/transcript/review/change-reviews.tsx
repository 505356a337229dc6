/*
 * Turns a request of the agent into a review card, with one exported component each for a script
 * edit, for Luau to run and for any other action. They keep no state: they derive code rows or
 * detail text from `review`, memoized on the strings they come from, and hand the answering props
 * through to `ReviewCard`. The file name, the description, the title and the detail pass through
 * `spellOutHiddenMarks` on their way to the screen.
 */
import { useMemo } from 'react'
import type { ActionScript, ReviewOf } from '../../../shared/reviews.ts'
import { bareToolName, FIRST_CALL_REVIEW_TOOL_NAMES } from '../../../shared/tool-names.ts'
import { IconFile, IconSparkle, IconTerminal, IconTrash } from '../../base/icons.tsx'
import { PYTHON_NOTE } from '../../base/run-mode.ts'
import { Badge } from '../../controls/badge.tsx'
import { ReviewCard, type ReviewCardProps } from '../../controls/review-card.tsx'
import { CodeLines } from '../edits/code-lines.tsx'
import { buildReviewDiffRows, plainRows } from '../edits/diff-rows.ts'
import { CodeText } from '../message/code-text.tsx'
import { spellOutHiddenMarks } from '../message/hidden-marks.ts'
import styles from './change-reviews.module.css'
import { ReviewCodePane, ReviewPane } from './code-pane.tsx'
import { splitDetail } from './input-text.ts'

/**
 * Spread into `ReviewCard` before the props that a card sets itself. The two groups share no name,
 * so neither overwrites the other.
 */
type Answering = Pick<
  ReviewCardProps,
  'disabled' | 'hasRevisionNote' | 'permissionState' | 'onPermissionChange' | 'onApprove' | 'onReject'
>

/** A script that the agent wants to change or to create. */
export function DiffReview({ review, ...answering }: Answering & { review: ReviewOf<'edit'> }) {
  const { targetFile, isCreate, oldSource, newSource } = review
  // The memo compares two strings by value, so a render for another reason, such as a changed
  // permission, does not compute the diff again.
  const rows = useMemo(() => buildReviewDiffRows(oldSource, newSource), [oldSource, newSource])
  return (
    <ReviewCard
      {...answering}
      ariaLabel={isCreate ? 'New script' : 'Proposed edit'}
      icon={<IconFile />}
      title={spellOutHiddenMarks(targetFile)}
      titleIsPath
      meta={isCreate && <Badge>New script</Badge>}
      approveLabel={isCreate ? 'Approve & create' : 'Approve & apply'}
    >
      <ReviewCodePane rows={rows} />
    </ReviewCard>
  )
}

/** Luau that the agent wants to run in Studio. */
export function ExecuteReview({ review, ...answering }: Answering & { review: ReviewOf<'execute'> }) {
  const rows = useMemo(() => plainRows(review.code), [review.code])
  // Trimmed first, so that a description of blanks alone counts as none and the title carries no
  // dangling colon. "add a door" gives "Run Luau code: add a door".
  const description = spellOutHiddenMarks(review.description.trim())
  return (
    <ReviewCard
      {...answering}
      ariaLabel="Review Luau code"
      icon={<IconTerminal />}
      title={description ? `Run Luau code: ${description}` : 'Run Luau code'}
      approveLabel="Approve & run"
    >
      <ReviewCodePane rows={rows} />
    </ReviewCard>
  )
}

/** Any other change that the agent asks for, described in words. */
export function ActionReview({ review, ...answering }: Answering & { review: ReviewOf<'action'> }) {
  // Decides both the icon and `isDangerous`. The bare name is compared here, while the lookup for
  // the Python note takes the name as it came.
  const deletes = bareToolName(review.toolName) === 'delete_instance'
  const { scripts = [] } = review
  // The marks are spelled out before the split, so both the JSON and the note show them. A detail
  // that is no record or list comes back as `text` alone; an empty one without scripts leaves the
  // card without a Details pane.
  const { json, text } = useMemo(() => splitDetail(spellOutHiddenMarks(review.detail.trim())), [review.detail])
  const isFirstCall = FIRST_CALL_REVIEW_TOOL_NAMES.has(review.toolName)
  return (
    <ReviewCard
      {...answering}
      ariaLabel="Review action"
      icon={deletes ? <IconTrash /> : <IconSparkle />}
      isDangerous={deletes}
      title={spellOutHiddenMarks(review.title)}
      approveLabel="Approve"
      note={isFirstCall ? PYTHON_NOTE : undefined}
    >
      {(json || text || scripts.length > 0) && (
        <ReviewPane label="Details">
          {scripts.map((script) => (
            <Script key={script.label} {...script} />
          ))}
          {json && (
            <pre className={styles.detail}>
              <CodeText code={json} language="json" />
            </pre>
          )}
          {text && <pre className={styles.detail}>{text}</pre>}
        </ReviewPane>
      )}
    </ReviewCard>
  )
}

/**
 * A component of its own, because a hook cannot be called in a loop over a varying number of
 * scripts. The label is also the key in that loop, so the scripts of one review need different
 * labels.
 */
function Script({ label, code }: ActionScript) {
  const rows = useMemo(() => plainRows(code), [code])
  return (
    <>
      <p className={styles.label}>{label}</p>
      <CodeLines rows={rows} language="luau" wraps />
    </>
  )
}
