import { CodeLines } from '../edits/code-lines.tsx'
import type { ReviewDiffRow } from '../edits/diff-rows.ts'
import type { CodeLanguage } from '../message/highlight.ts'
import styles from './code-pane.module.css'

interface ReviewCodePaneProps {
  rows: ReviewDiffRow[]
  language?: CodeLanguage
}

/** Code to be approved: all of it can be read, by scrolling down alone. */
export const ReviewCodePane = ({ rows, language = 'luau' }: ReviewCodePaneProps) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
  <section className={styles.pane} aria-label="Code" tabIndex={0}>
    <CodeLines rows={rows} language={language} wraps />
  </section>
)
