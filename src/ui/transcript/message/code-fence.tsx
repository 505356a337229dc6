import { memo } from 'react'
import { CappedBox } from './capped-box.tsx'
import styles from './code-fence.module.css'
import { CodeLine } from './code-text.tsx'
import { CopyButton } from './copy-button.tsx'
import { spellOutDirectionMarks } from './direction-marks.ts'
import { resolveFenceLanguage, useHighlighted } from './highlight.ts'

export interface CodeFenceProps {
  /** As it was written after the opening marks. */
  lang: string
  body: string
  className?: string
  copy?: boolean
}

export const CodeFence = memo(function CodeFence({ lang, body, className = '', copy = true }: CodeFenceProps) {
  const code = spellOutDirectionMarks(body)
  const highlighted = useHighlighted(code, resolveFenceLanguage(lang))
  return (
    <figure className={`${styles.fence} ${className}`}>
      {lang && <figcaption className={styles.language}>{lang}</figcaption>}
      {copy && <CopyButton text={body} className={styles.copy} />}
      <CappedBox>
        <pre className={styles.code}>
          {highlighted
            ? highlighted.map((tokens, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: lines of finished code never move.
                <span key={i}>
                  {i > 0 && '\n'}
                  <CodeLine text="" tokens={tokens} />
                </span>
              ))
            : code}
        </pre>
      </CappedBox>
    </figure>
  )
})
