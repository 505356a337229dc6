import { IconCheck, IconWarn, iconSize } from '../../base/icons.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import styles from './step-mark.module.css'

const SPOKEN: Record<string, string> = {
  done: 'Done',
  completed: 'Done',
  in_progress: 'In progress',
  blocked: 'Blocked',
}

interface StepMarkProps {
  /** Of a plan's step or an item of a checklist; any other word counts as not begun. */
  status?: string
  size?: number
  ringSize?: number
  /** Stands in place of the empty ring. */
  number?: number
}

/** How far a step has come. */
export const StepMark = ({ status = '', size = 12, ringSize = 10, number }: StepMarkProps) => (
  <span className={styles.mark} data-status={status} role="img" aria-label={SPOKEN[status] ?? 'To do'}>
    {SPOKEN[status] === 'Done' ? (
      <IconCheck size={size} strokeWidth={2.5} />
    ) : status === 'in_progress' ? (
      <Spinner size={size} />
    ) : status === 'blocked' ? (
      <IconWarn size={size} strokeWidth={2} />
    ) : (
      (number ?? <span className={styles.ring} style={{ width: iconSize(ringSize), height: iconSize(ringSize) }} />)
    )}
  </span>
)
