import { type ReactNode, useState } from 'react'
import { countOf } from '../../../shared/text.ts'
import { formatWorkedDuration } from '../../base/durations.ts'
import { Expand } from '../../controls/expand.tsx'
import { StepButton, Words } from '../steps/step-row.tsx'

interface WorkedForStepsProps {
  inProgress: boolean
  durationMs: number
  stopped: boolean
  /** How many subagents the stop cut off. */
  cutOff: number
  /** Something in it waits for the user, or goes on: it must not close by itself. */
  keepOpen: boolean
  children: ReactNode
}

/** The work of a turn: open while it goes on, afterwards one line that tells how long it took. */
export function WorkedForSteps({ inProgress, durationMs, stopped, cutOff, keepOpen, children }: WorkedForStepsProps) {
  const [chosen, choose] = useState<boolean>()
  const [wasKeptOpen, setWasKeptOpen] = useState(keepOpen)
  if (keepOpen && !wasKeptOpen) setWasKeptOpen(true)
  const open = inProgress || (chosen ?? (wasKeptOpen || stopped))

  const cutOffText = cutOff > 0 ? ` · ${countOf(cutOff, 'subagent')} cut off` : ''
  return (
    <div>
      {!inProgress && (
        <StepButton flush open={open} onClick={() => choose(!open)}>
          <Words
            lead={stopped ? 'Stopped' : 'Worked'}
            detail={`${stopped ? 'after' : 'for'} ${formatWorkedDuration(durationMs)}${cutOffText}`}
          />
        </StepButton>
      )}
      <Expand open={open}>{children}</Expand>
    </div>
  )
}
