import type { ReactNode } from 'react'
import { IconCheck } from '../base/icons.tsx'
import styles from './checklist-row.module.css'
import { Spinner } from './spinner.tsx'

interface ChecklistRowProps {
  /** "active" is the step that is being waited for. */
  state: 'ahead' | 'active' | 'done'
  title: ReactNode
  detail?: ReactNode
  /** What helps with the step, below its words. */
  children?: ReactNode
}

const SPOKEN = { ahead: 'To do', active: 'In progress', done: 'Done' }

/** One step of a list that is worked off; stands in a list element. */
export const ChecklistRow = ({ state, title, detail, children }: ChecklistRowProps) => (
  <li className={styles.row} data-state={state} aria-current={state === 'active' ? 'step' : undefined}>
    <span className={styles.mark} role="img" aria-label={SPOKEN[state]}>
      {state === 'done' && <IconCheck size={12} strokeWidth={2.5} />}
      {state === 'active' && <Spinner />}
    </span>
    <div className={styles.words}>
      <div className={styles.title}>{title}</div>
      {detail && <p className={styles.detail}>{detail}</p>}
      {children}
    </div>
  </li>
)
