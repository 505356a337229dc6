import { formatSuggestNextStepPrompt } from '../../../shared/next-steps.ts'
import { IconSend } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import { Tooltip } from '../../controls/tooltip.tsx'
import { normalizeSuggestNextSteps } from './next-steps.ts'
import styles from './next-steps-card.module.css'

interface SuggestNextStepsCardProps {
  /** As stored; what is no step is left out. */
  tasks: unknown
  /** Gets the words for the composer. */
  onPick?: (task: string) => void
  disabled: boolean
}

/** What the agent could do next, to be picked. */
export function SuggestNextStepsCard({ tasks, onPick, disabled }: SuggestNextStepsCardProps) {
  const steps = normalizeSuggestNextSteps(tasks)
  if (steps.length === 0) return null
  return (
    <section className={styles.steps} aria-label="Next steps">
      {steps.map((step, i) => {
        const label = [step.title, step.description].filter(Boolean).join(': ')
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: suggested steps never move.
          <Tooltip key={i} label={label} side="top">
            <Button
              className={styles.step}
              aria-label={label}
              disabled={disabled}
              onClick={() => onPick?.(formatSuggestNextStepPrompt(step))}
            >
              <span>{step.title}</span>
              <IconSend size={12} />
            </Button>
          </Tooltip>
        )
      })}
    </section>
  )
}
