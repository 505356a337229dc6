import { type ReactNode, useState } from 'react'
import { IconChevron } from '../../base/icons.tsx'
import { Expand } from '../../controls/expand.tsx'
import styles from './step-row.module.css'

interface StepRowProps {
  /** Stands in the column before the words, so that the words of all rows begin alike; a dot where there is none. */
  glyph?: ReactNode
  /** For a row that is no step itself: its words begin where the text around them does. */
  flush?: boolean
  children: ReactNode
  /** At the row's far end. */
  end?: ReactNode
}

/** One line of what the agent did. */
export const StepRow = ({ glyph, flush, children, end }: StepRowProps) => (
  <div className={styles.row}>
    {!flush && <span className={styles.glyph}>{glyph}</span>}
    <span className={styles.label}>{children}</span>
    {end}
  </div>
)

interface StepButtonProps extends StepRowProps {
  onClick: () => void
  /** For a row that opens what stands below it; without it the row leads elsewhere. */
  open?: boolean
  ariaLabel?: string
}

/** A line that can be pressed. */
export const StepButton = ({ glyph, flush, children, end, onClick, open, ariaLabel }: StepButtonProps) => (
  <div className={styles.line}>
    <button type="button" className={styles.row} aria-expanded={open} aria-label={ariaLabel} onClick={onClick}>
      {!flush && <span className={styles.glyph}>{glyph}</span>}
      <span className={styles.label}>{children}</span>
      <IconChevron size={14} className={styles.chevron} />
    </button>
    {end}
  </div>
)

interface TranscriptPeekStepProps extends StepRowProps {
  /** What the row opens to; a row without it has nothing more to show. */
  body?: ReactNode
  openAtFirst?: boolean
  headAriaLabel?: (open: boolean) => string
}

/** A line that opens up into what lies behind it. */
export function TranscriptPeekStep({ body, openAtFirst = false, headAriaLabel, ...row }: TranscriptPeekStepProps) {
  const [open, setOpen] = useState(openAtFirst)
  if (!body) return <StepRow {...row} />
  return (
    <div>
      <StepButton {...row} open={open} ariaLabel={headAriaLabel?.(open)} onClick={() => setOpen(!open)} />
      <Expand open={open}>
        <StepBody>{body}</StepBody>
      </Expand>
    </div>
  )
}

/** What belongs to a row and stands below it, where the row's words begin. */
export const StepBody = ({ children }: { children: ReactNode }) => <div className={styles.body}>{children}</div>

interface WordsProps {
  lead: string
  /** Follows the lead in a quieter voice. */
  detail?: ReactNode
  /** The first word keeps its normal weight, since the row shows no action. */
  calm?: boolean
}

export const Words = ({ lead, detail, calm = false }: WordsProps) => (
  <>
    <span className={styles.lead} data-calm={calm}>
      {lead}
    </span>
    {detail && <span className={styles.detail}>{detail}</span>}
  </>
)

/** Words of something that goes on right now. */
export const Shimmer = ({ children }: { children: ReactNode }) => <span className={styles.shimmer}>{children}</span>
