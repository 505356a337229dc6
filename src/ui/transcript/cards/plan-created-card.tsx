/*
 * Shows a plan that waits for a decision, with the ways on from there: view, build or discard. The
 * card keeps no state of its own, and each press goes straight to a callback of the parent. The
 * callbacks are gathered in `act`, and a missing `onBuild` takes the build button away.
 */
import { IconClose } from '../../base/icons.tsx'
import { shortcutHint } from '../../base/keybindings.ts'
import { Button, IconButton } from '../../controls/button.tsx'
import { KeyHint } from '../../controls/key-cap.tsx'
import styles from './plan-card.module.css'

interface PlanCreatedCardProps {
  title: string
  description: string
  /**
   * Blocks Build and Discard; the plan can still be viewed.
   */
  disabled: boolean
  /** The composer holds words: its key builds nothing. */
  hasRevisionNote?: boolean
  onViewPlan: () => void
  /** Left out while the plan is being revised. */
  onBuild?: () => void
  onDiscard: () => void
}

/** A plan that waits to be built. */
export const PlanCreatedCard = ({ title, description, disabled, hasRevisionNote, ...act }: PlanCreatedCardProps) => (
  <section className={styles.created} aria-label="Created plan">
    <div className={styles.words}>
      <h3 className={styles.title}>{title}</h3>
      {description && <p className={styles.description}>{description}</p>}
    </div>
    <div>
      <IconButton label="Discard plan" size="small" disabled={disabled} onClick={act.onDiscard}>
        <IconClose size={14} />
      </IconButton>
    </div>
    <div className={styles.buttons}>
      <Button kind="ghost" onClick={act.onViewPlan}>
        View Plan
      </Button>
      {act.onBuild && <BuildButton disabled={disabled} hasRevisionNote={hasRevisionNote} onClick={act.onBuild} />}
    </div>
  </section>
)

/**
 * Takes its two props from the card's, so that their types can't drift apart.
 */
interface BuildButtonProps extends Pick<PlanCreatedCardProps, 'disabled' | 'hasRevisionNote'> {
  onClick: () => void
}

/**
 * A revision note hides only the key hint; a press on the button still calls `onClick`. Left out,
 * it counts as no note, and the hint is shown.
 */
export const BuildButton = ({ disabled, hasRevisionNote = false, onClick }: BuildButtonProps) => (
  <Button kind="primary" disabled={disabled} onClick={onClick}>
    Build
    {!hasRevisionNote && <KeyHint hint={shortcutHint('⌘↵')} onAccent />}
  </Button>
)
