import { memo } from 'react'
import { CappedBox } from './capped-box.tsx'
import styles from './code-fence.module.css'
import { CodeText } from './code-text.tsx'
import { CopyButton } from './copy-button.tsx'
import { spellOutHiddenMarks } from './hidden-marks.ts'
import { resolveFenceLanguage } from './highlight.ts'

export interface CodeFenceProps {
  /** As it was written after the opening marks. */
  lang: string
  body: string
  className?: string
  copy?: boolean
}

export const CodeFence = memo(function CodeFence({ lang, body, className = '', copy = true }: CodeFenceProps) {
  const code = spellOutHiddenMarks(body)
  return (
    <figure className={`${styles.fence} ${className}`}>
      {lang && <figcaption className={styles.language}>{lang}</figcaption>}
      {copy && <CopyButton text={body} className={styles.copy} />}
      <CappedBox>
        <pre className={styles.code}>
          <CodeText code={code} language={resolveFenceLanguage(lang)} />
        </pre>
      </CappedBox>
    </figure>
  )
})
