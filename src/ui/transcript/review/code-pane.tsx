import type { ReactNode } from 'react'
import { CodeLines } from '../edits/code-lines.tsx'
import type { ReviewDiffRow } from '../edits/diff-rows.ts'
import type { CodeLanguage } from '../message/highlight.ts'
import styles from './code-pane.module.css'

interface ReviewCodePaneProps {
  rows: ReviewDiffRow[]
  language?: CodeLanguage
}

/** The code to be approved. Long lines wrap, so that the user can read all of it by scrolling down. */
export const ReviewPane = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
  <section className={styles.pane} aria-label={label} tabIndex={0}>
    {children}
  </section>
)

export const ReviewCodePane = ({ rows, language = 'luau' }: ReviewCodePaneProps) => (
  <ReviewPane label="Code">
    <CodeLines rows={rows} language={language} wraps />
  </ReviewPane>
)
