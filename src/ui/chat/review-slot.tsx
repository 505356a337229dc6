import type { ReviewRecord } from '../../shared/reviews.ts'
import { Button } from '../shell/controls/button.tsx'
import { useFields } from '../shell/store.ts'
import type { ChatPanel } from './panel/controller.ts'
import styles from './review-slot.module.css'

/** The card of the call that waits for the user. A plan waits in the conversation instead. */
export function ReviewSlot({ panel }: { panel: ChatPanel }) {
  const { review, mutating } = useFields(panel, 'review', 'mutating')
  if (!review || review.review.kind === 'plan') return null
  return (
    <section className={styles.card} aria-label="Waits for you">
      <pre className={styles.code}>{wordsOf(review.review)}</pre>
      <Button disabled={mutating} onClick={() => panel.rejectWithNote()}>
        Reject
      </Button>
      <Button kind="primary" disabled={mutating} onClick={() => panel.approve()}>
        Approve
      </Button>
    </section>
  )
}

function wordsOf(review: ReviewRecord): string {
  switch (review.kind) {
    case 'edit':
      return `${review.targetFile}\n\n${review.diff}`
    case 'execute':
      return `${review.description}\n\n${review.code}`
    case 'action':
      return `${review.title}\n\n${review.detail}`
    default:
      return JSON.stringify(review, null, 2)
  }
}
