import { useState } from 'react'
import type { PlanMention } from '../../../shared/plan-mentions.ts'
import type { Theme } from '../../base/appearance.ts'
import { IconPlan } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import { BuildButton } from '../cards/plan-created-card.tsx'
import type { PlanListItem } from '../cards/plan-list.ts'
import { PlanSteps } from '../cards/plan-steps.tsx'
import { PlanBody } from './plan-body.tsx'
import styles from './plan-view.module.css'
import rail from './rail.module.css'
import { RailBack, switchRailView } from './rail-back.tsx'

export interface PlanArtifactViewProps {
  /** The newest first. */
  plans: readonly PlanListItem[]
  /** An answer to a plan is on its way. */
  disabled: boolean
  /** The composer holds words: its key builds nothing. */
  hasRevisionNote?: boolean
  theme: Theme
  /** None when the agent waits for no plan. */
  onBuild?: () => void
  onMention: (plan: PlanMention) => void
}

const STATUS_LABEL: Record<PlanListItem['status'], string> = {
  pending: 'Pending',
  approved: 'Built',
  discarded: 'Discarded',
  unanswered: 'Not built',
}

/** The plans of a chat: one as a document, or the list to choose from. */
export function PlanArtifactView({ plans, ...props }: PlanArtifactViewProps) {
  const live = props.onBuild && plans.find(({ status }) => status === 'pending')
  const [selectedId, setSelectedId] = useState<string>()
  // A plan that waits for the user opens by itself, and so does the only plan of a chat.
  const occasion = `${live?.id} ${plans.length}`
  const [lastOccasion, setLastOccasion] = useState<string>()
  if (occasion !== lastOccasion) {
    setLastOccasion(occasion)
    const shown = live ?? (plans.length === 1 ? plans[0] : undefined)
    if (shown) setSelectedId(shown.id)
  }

  const selected = plans.find(({ id }) => id === selectedId)
  if (selected) {
    return (
      <PlanDetail
        key={selected.id}
        plan={selected}
        isLive={selected === live}
        onBack={plans.length > 1 ? () => setSelectedId(undefined) : undefined}
        {...props}
      />
    )
  }
  return (
    <>
      <header className={rail.head}>
        <h2 className={rail.title}>Plans</h2>
      </header>
      <ul className={rail.list}>
        {plans.map((plan) => (
          <li key={plan.id} className={rail.row}>
            <button type="button" onClick={switchRailView(() => setSelectedId(plan.id))}>
              <span className={rail.mark} data-status={plan.status}>
                <IconPlan size={14} />
              </span>
              {plan.summary}
              <span className={rail.meta}>{STATUS_LABEL[plan.status]}</span>
            </button>
          </li>
        ))}
      </ul>
    </>
  )
}

interface PlanDetailProps extends Omit<PlanArtifactViewProps, 'plans'> {
  plan: PlanListItem
  /** This plan can be built now. */
  isLive: boolean
  onBack?: () => void
}

function PlanDetail({ plan, isLive, disabled, hasRevisionNote, theme, onBuild, onMention, onBack }: PlanDetailProps) {
  const { id, summary, body, steps, status } = plan
  return (
    <article className={styles.plan}>
      <header className={rail.head}>
        {onBack && <RailBack label="Back to plans" onClick={onBack} />}
        <h2 className={rail.title}>{summary}</h2>
        <Button size="small" onClick={() => onMention({ id, title: summary })}>
          Reference in prompt
        </Button>
        {(status === 'discarded' || status === 'unanswered') && <p className={rail.meta}>{STATUS_LABEL[status]}</p>}
      </header>
      {body.trim() && <PlanBody text={body} theme={theme} />}
      {steps.length > 0 && (
        <PlanSteps steps={steps} statuses={status === 'approved' ? plan.statuses : undefined} numbered />
      )}
      {isLive && onBuild && (
        <footer className={styles.footer}>
          <BuildButton disabled={disabled} hasRevisionNote={hasRevisionNote} onClick={onBuild} />
        </footer>
      )}
    </article>
  )
}
