import { useMemo } from 'react'
import { ScriptPath } from '../../controls/script-path.tsx'
import { CodeLine } from '../message/code-text.tsx'
import { spellOutHiddenMarks } from '../message/hidden-marks.ts'
import { type CodeLanguage, useHighlighted } from '../message/highlight.ts'
import { changedWords, markChanges } from './changed-words.ts'
import styles from './code-lines.module.css'
import type { ReviewDiffRow } from './diff-rows.ts'

/** A "header" names the script that the lines below it belong to. */
export type CodeRow = ReviewDiffRow | { kind: 'header'; lineNo: number; text: string }

interface CodeLinesProps {
  rows: CodeRow[]
  language: CodeLanguage
  /** Breaks long lines, so that all of them can be read without scrolling sideways. */
  wraps?: boolean
}

const codeOf = (row: CodeRow) => (row.kind === 'gap' || row.kind === 'header' ? '' : spellOutHiddenMarks(row.text))
const numberOf = (row: CodeRow) => (row.kind === 'gap' || row.kind === 'header' ? '' : row.lineNo)
const isRemoved = ({ kind }: CodeRow) => kind === 'del'

const TAB_SIZE = 4
const MOST_HANG_TABS = 6

/** In columns, how far in the rest of a wrapped line begins: at the tab stop after the line's own indentation. */
function hangOf(code: string): number {
  const indentation = /^[\t ]*/.exec(code)?.[0] ?? ''
  const tabs = Math.floor(indentation.replaceAll('\t', ' '.repeat(TAB_SIZE)).length / TAB_SIZE)
  return Math.min(tabs + 1, MOST_HANG_TABS) * TAB_SIZE
}

/** Each gap and each header begins a new stretch: nobody sees where the lines before it lead. */
function inStretches(rows: CodeRow[]): CodeRow[][] {
  const stretches: CodeRow[][] = []
  for (const row of rows) {
    const last = stretches.at(-1)
    if (last && row.kind !== 'gap' && row.kind !== 'header') last.push(row)
    else stretches.push([row])
  }
  return stretches
}

/** Numbered lines of code, or of what changes in it. */
export function CodeLines({ rows, language, wraps = false }: CodeLinesProps) {
  const stretches = useMemo(() => inStretches(rows), [rows])
  const highestNo = rows.reduce((highest, row) => (row.kind === 'gap' ? highest : Math.max(highest, row.lineNo)), 0)
  return (
    <pre className={styles.lines} data-wraps={wraps} style={{ '--digits': Math.max(2, String(highestNo).length) }}>
      {stretches.map((stretch, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is known by its place.
        <Stretch key={i} rows={stretch} language={language} wraps={wraps} />
      ))}
    </pre>
  )
}

/**
 * Each stretch is coloured by itself. Otherwise a comment whose end lies in a gap would colour the code after the gap.
 */
function Stretch({ rows, language, wraps }: CodeLinesProps) {
  // Removed lines are coloured apart from the others, because they are not part of the new code.
  const [kept, removed] = useMemo(() => {
    const join = (some: CodeRow[]) => some.map(codeOf).join('\n')
    return [join(rows.filter((row) => !isRemoved(row))), join(rows.filter(isRemoved))]
  }, [rows])
  const changes = useMemo(() => changedWords(rows.map((row) => ({ kind: row.kind, text: codeOf(row) }))), [rows])
  const keptTokens = useHighlighted(kept, language)?.values()
  const removedTokens = useHighlighted(removed, language)?.values()

  return rows.map((row, i) => {
    const tokens = (isRemoved(row) ? removedTokens : keptTokens)?.next().value
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place.
      <span key={i} className={styles.line} data-kind={row.kind} data-number={numberOf(row)}>
        <span className={styles.text} style={wraps ? { '--hang': hangOf(codeOf(row)) } : undefined}>
          {row.kind === 'gap' ? (
            `${row.count} unchanged lines`
          ) : row.kind === 'header' ? (
            <DiffHeaderPath line={row.text} />
          ) : (
            <CodeLine
              text={codeOf(row)}
              tokens={changes[i]?.length ? markChanges(tokens ?? [{ text: codeOf(row) }], changes[i]) : tokens}
            />
          )}
          {'\n'}
        </span>
      </span>
    )
  })
}

/** The script that a section of a diff is about, and a note such as its place among several edits. */
function DiffHeaderPath({ line }: { line: string }) {
  const [, path = '', note] = /^---\s*(\S*)(.*)$/.exec(line) ?? []
  return (
    <>
      <ScriptPath path={path} maxLen={80} />
      {note}
    </>
  )
}
