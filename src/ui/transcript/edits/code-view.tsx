import { useContext, useMemo } from 'react'
import { CappedBox } from '../message/capped-box.tsx'
import type { CodeLanguage } from '../message/highlight.ts'
import { TranscriptLiveContext } from '../panel-context.ts'
import { CodeLines, type CodeRow } from './code-lines.tsx'
import styles from './code-view.module.css'
import { isDiffHeader, lineKind, stripDiffMarker } from './diff-text.ts'

interface CodeViewProps {
  value: string
  language?: CodeLanguage
  label?: string
  /** Reads the value as a diff. */
  diff?: boolean
}

function readLine(line: string, lineNo: number, diff: boolean): CodeRow {
  if (!diff) return { kind: 'same', lineNo, text: line }
  if (isDiffHeader(line)) return { kind: 'header', lineNo, text: line }
  const kind = lineKind(line)
  return { kind: kind ?? 'same', lineNo, text: stripDiffMarker(line, kind) }
}

/** Code, a diff or a tool's output, line by line, to read only. */
export function CodeView({ value, language = 'plaintext', label, diff = false }: CodeViewProps) {
  const rows = useMemo(() => value.split('\n').map((line, i) => readLine(line, i + 1, diff)), [value, diff])
  // Colours are worth their work once the turn stands still.
  const isLive = useContext(TranscriptLiveContext)

  return (
    <figure className={styles.view}>
      {label && <figcaption>{label}</figcaption>}
      <CappedBox className={styles.box}>
        <CodeLines rows={rows} language={isLive ? 'plaintext' : language} />
      </CappedBox>
    </figure>
  )
}
