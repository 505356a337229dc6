import styles from './code-text.module.css'
import type { CodeToken } from './highlight.ts'

interface CodeLineProps {
  /** Shown until the colours are known. */
  text: string
  tokens?: CodeToken[]
}

/** One line of code, coloured as soon as its tokens are there. */
export const CodeLine = ({ text, tokens }: CodeLineProps) =>
  tokens?.map((token, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the stretches of a line never move.
    <span key={i} className={styles.token} style={token.style}>
      {token.text}
    </span>
  )) ?? text
