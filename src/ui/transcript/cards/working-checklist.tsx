import { useState } from 'react'
import type { TodoItem } from '../../../shared/plans.ts'
import { readChecklistExpanded, writeChecklistExpanded } from '../../base/chat-memory.ts'
import { IconChevronDown } from '../../base/icons.tsx'
import { Expand } from '../../controls/expand.tsx'
import { ProgressRing } from '../../controls/progress-ring.tsx'
import { StepMark } from './step-mark.tsx'
import steps from './steps.module.css'
import styles from './working-checklist.module.css'

interface WorkingChecklistProps {
  items: readonly TodoItem[]
  /** None for a new chat. */
  chatId?: string
}

/** What the agent has set itself to do. Each chat remembers whether its list is open. */
export const WorkingChecklist = ({ items, chatId }: WorkingChecklistProps) =>
  items.length > 0 && <Checklist key={chatId ?? ''} items={items} chatId={chatId} />

const wordsOf = ({ status, activeForm, content }: TodoItem) => (status === 'in_progress' ? activeForm : content)

/** What goes on now, else what comes next. */
function headline(items: readonly TodoItem[]): string {
  const current =
    items.find(({ status }) => status === 'in_progress') ?? items.find(({ status }) => status === 'pending')
  return current ? wordsOf(current) : 'Done'
}

function Checklist({ items, chatId }: WorkingChecklistProps) {
  const [expanded, setExpanded] = useState(() => readChecklistExpanded(chatId))
  const done = items.filter(({ status }) => status === 'completed').length

  function toggle() {
    setExpanded(!expanded)
    writeChecklistExpanded(chatId, !expanded)
  }

  return (
    <section className={styles.card} aria-label="Checklist">
      <button type="button" className={styles.head} aria-expanded={expanded} onClick={toggle}>
        <ProgressRing value={done / items.length} />
        <span className={styles.count}>
          {done}/{items.length}
        </span>
        <span className={styles.now}>{headline(items)}</span>
        <IconChevronDown size={14} className={styles.chevron} />
      </button>
      <Expand open={expanded}>
        <ol className={`${steps.steps} ${styles.items}`}>
          {items.map((item, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an item has no name but its place.
            <li key={i} data-status={item.status}>
              <StepMark status={item.status} size={14} ringSize={14} />
              <span>{wordsOf(item)}</span>
            </li>
          ))}
        </ol>
      </Expand>
    </section>
  )
}
