import { type ReactNode, useState } from 'react'
import { IconChevronDown } from '../base/icons.tsx'
import styles from './disclosure.module.css'
import { Expand } from './expand.tsx'

interface DisclosureProps {
  label: ReactNode
  /** Beside the chevron, such as a count. */
  summary?: string
  /** Opens the disclosure whenever this turns true. The user may close it again. */
  opens?: boolean
  /** For the button. */
  className?: string
  children: ReactNode
}

/** A button that shows and hides what stands below it. */
export function Disclosure({ label, summary, opens = false, className = '', children }: DisclosureProps) {
  const [isOpen, setIsOpen] = useState(opens)
  const [opened, setOpened] = useState(opens)
  if (opens !== opened) {
    setOpened(opens)
    if (opens) setIsOpen(true)
  }
  return (
    <div>
      <button
        type="button"
        className={`${styles.toggle} ${className}`}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className={styles.label}>{label}</span> {summary && <span className={styles.summary}>{summary}</span>}
        <IconChevronDown size={14} />
      </button>
      <Expand open={isOpen}>{children}</Expand>
    </div>
  )
}
