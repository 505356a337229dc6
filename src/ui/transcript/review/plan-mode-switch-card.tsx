/*
 * Tells the user that the agent is about to plan first, and offers to switch at once or to go on
 * without planning. Enter and the primary button lead to the same `onSwitch`. The countdown parts
 * merely display `autoAcceptAt`: nothing in this component answers when the time is up.
 */
import { useRef } from 'react'
import type { ReviewOf } from '../../../shared/reviews.ts'
import { IconPlan } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import { isPlainEnter, useCardKeys } from './card-keys.ts'
import { CountdownBar, CountdownSeconds } from './countdown.tsx'
import styles from './plan-mode-switch-card.module.css'

interface PlanModeSwitchCardProps {
  review: ReviewOf<'plan-mode'>
  disabled: boolean
  onSwitch: () => void
  onStay: () => void
}

/** The agent wants to plan first. Without an answer in time it does. */
export function PlanModeSwitchCard({ review, disabled, onSwitch, onStay }: PlanModeSwitchCardProps) {
  const card = useRef<HTMLElement>(null)
  // Shared by the seconds and the bar, so that both count towards the same end.
  const countdown = { endsAt: review.autoAcceptAt, delayMs: review.delayMs }
  // A reason of blanks alone becomes empty, and its paragraph is left out.
  const reason = review.reason.trim()

  // The result tells whether the key was used: true after a switch, false for another key or while
  // the card is disabled. The disabled buttons do not cover this path, so `disabled` is checked
  // here as well.
  useCardKeys(card, (event) => {
    const isMeant = !disabled && isPlainEnter(event)
    if (isMeant) onSwitch()
    return isMeant
  })

  return (
    <section ref={card} className={styles.card} aria-label="Switching to plan mode" tabIndex={-1}>
      <div className={styles.content}>
        <div className={styles.words}>
          <h3>
            <IconPlan />
            Switching to plan mode
          </h3>
          {reason && <p>{reason}</p>}
        </div>
        <div className={styles.buttons}>
          <CountdownSeconds {...countdown} />
          <Button kind="ghost" disabled={disabled} onClick={onStay}>
            Proceed without planning
          </Button>
          <Button kind="primary" disabled={disabled} onClick={onSwitch}>
            Switch now
          </Button>
        </div>
      </div>
      <CountdownBar {...countdown} />
    </section>
  )
}
