import { useContext, useMemo } from 'react'
import { ScriptPath } from '../../shell/controls/script-path.tsx'
import { CappedBox } from '../message/capped-box.tsx'
import { CodeLine } from '../message/code-text.tsx'
import { type CodeLanguage, useHighlighted } from '../message/highlight.ts'
import { TranscriptLiveContext } from '../panel-context.ts'
import styles from './code-view.module.css'
import { isDiffHeader, lineKind, stripDiffMarker } from './diff-text.ts'

interface CodeViewProps {
  value: string
  language?: CodeLanguage
  label?: string
  /** Reads the value as a diff. */
  diff?: boolean
}

interface ShownLine {
  text: string
  kind?: 'add' | 'del' | 'header'
}

function readLine(line: string, diff: boolean): ShownLine {
  if (!diff) return { text: line }
  if (isDiffHeader(line)) return { text: line, kind: 'header' }
  const kind = lineKind(line)
  return { text: stripDiffMarker(line, kind), kind }
}

/** Code, a diff or a tool's output, line by line, to read only. */
export function CodeView({ value, language = 'plaintext', label, diff = false }: CodeViewProps) {
  const lines = useMemo(() => value.split('\n').map((line) => readLine(line, diff)), [value, diff])
  // Colours are worth their work once the turn stands still.
  const colours = useContext(TranscriptLiveContext) ? 'plaintext' : language
  // What was taken out is no part of the code that stands now: a comment opened there must not colour the rest.
  const isRemoved = ({ kind }: ShownLine) => kind === 'del'
  const codeOf = (shown: ShownLine[]) => shown.map(({ text, kind }) => (kind === 'header' ? '' : text)).join('\n')
  const kept = useHighlighted(codeOf(lines.filter((line) => !isRemoved(line))), colours)?.values()
  const removed = useHighlighted(codeOf(lines.filter(isRemoved)), colours)?.values()

  return (
    <figure className={styles.view}>
      {label && <figcaption>{label}</figcaption>}
      <CappedBox className={styles.box}>
        <pre className={styles.lines} style={{ '--digits': Math.max(2, String(lines.length).length) }}>
          {lines.map((line, i) => {
            const tokens = (isRemoved(line) ? removed : kept)?.next().value
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its number.
              <span key={i} className={styles.line} data-kind={line.kind}>
                {line.kind === 'header' ? (
                  <DiffHeaderPath line={line.text} />
                ) : (
                  <span className={styles.text}>
                    <CodeLine text={line.text} tokens={tokens} />
                    {'\n'}
                  </span>
                )}
              </span>
            )
          })}
        </pre>
      </CappedBox>
    </figure>
  )
}

/** The script that a section of a diff is about, and a note such as its place among several edits. */
function DiffHeaderPath({ line }: { line: string }) {
  const [, path = '', note] = /^---\s*(\S*)(.*)$/.exec(line) ?? []
  return (
    <span className={styles.text}>
      <ScriptPath path={path} maxLen={80} />
      {note}
      {'\n'}
    </span>
  )
}
