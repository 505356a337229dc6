import styles from './code-text.module.css'
import { type CodeLanguage, type CodeToken, useHighlighted } from './highlight.ts'

interface CodeLineProps {
  /** Shown until the colours are known. */
  text: string
  tokens?: CodeToken[]
}

/** One line of code, coloured as soon as its tokens are there. */
export const CodeLine = ({ text, tokens }: CodeLineProps) =>
  tokens?.map((token, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the stretches of a line never move.
    <span key={i} className={styles.token} style={token.style} data-changed={token.isChanged || undefined}>
      {token.text}
    </span>
  )) ?? text

/** Code of several lines, coloured as soon as its colours are known. */
export function CodeText({ code, language }: { code: string; language: CodeLanguage }) {
  const highlighted = useHighlighted(code, language)
  if (!highlighted) return code
  return highlighted.map((tokens, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: lines of finished code never move.
    <span key={i}>
      {i > 0 && '\n'}
      <CodeLine text="" tokens={tokens} />
    </span>
  ))
}
