import { useContext, useMemo } from 'react'
import { CappedBox } from '../message/capped-box.tsx'
import type { CodeLanguage } from '../message/highlight.ts'
import { TranscriptLiveContext } from '../panel-context.ts'
import { CodeLines, type CodeRow } from './code-lines.tsx'
import { linesOf, plainRows } from './diff-rows.ts'
import { isDiffHeader, lineKind, stripDiffMarker } from './diff-text.ts'
import styles from './transcript-code-editor.module.css'

interface TranscriptCodeEditorProps {
  value: string
  language?: CodeLanguage
  label?: string
  /** Reads the value as a diff. */
  highlightDiff?: boolean
}

/** Every line with its number in the text it belongs to: the old one for what goes away, else the new one. */
function diffRows(lines: string[]): CodeRow[] {
  let [oldNo, newNo] = [0, 0]
  return lines.map((line) => {
    if (isDiffHeader(line)) return { kind: 'header', lineNo: 0, text: line }
    const kind = lineKind(line)
    if (kind !== 'add') oldNo++
    if (kind !== 'del') newNo++
    return { kind: kind ?? 'same', lineNo: kind === 'del' ? oldNo : newNo, text: stripDiffMarker(line, kind) }
  })
}

/** Code, a diff or a tool's output, line by line, to read only. */
export function TranscriptCodeEditor({
  value,
  language = 'plaintext',
  label,
  highlightDiff = false,
}: TranscriptCodeEditorProps) {
  const rows = useMemo(() => (highlightDiff ? diffRows(linesOf(value)) : plainRows(value)), [value, highlightDiff])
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
