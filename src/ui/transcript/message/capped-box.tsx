import { type ReactNode, useRef, useState } from 'react'
import styles from './capped-box.module.css'
import { useOverflow } from './use-overflow.ts'

interface CappedBoxProps {
  className?: string
  children: ReactNode
}

/** Scrolls what is too tall, fades where more follows, and offers to show all of it. */
export function CappedBox({ className = '', children }: CappedBoxProps) {
  const box = useRef<HTMLDivElement>(null)
  const [expanded, setExpanded] = useState(false)
  const [atEnd, setAtEnd] = useState(false)
  const overflows = useOverflow(box, !expanded)

  return (
    <>
      <div
        ref={box}
        className={`${styles.box} ${className}`}
        data-expanded={expanded}
        data-fades={overflows && !expanded && !atEnd}
        onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) =>
          setAtEnd(scrollHeight - scrollTop - clientHeight <= 1)
        }
      >
        <div className={styles.content}>{children}</div>
      </div>
      {overflows && (
        <button type="button" className={styles.toggle} aria-expanded={expanded} onClick={() => setExpanded(!expanded)}>
          {expanded ? 'Show less' : 'Show all'}
        </button>
      )}
    </>
  )
}
