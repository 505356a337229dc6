import type { ReactNode } from 'react'
import styles from './data-table.module.css'

interface DataTableProps {
  head: ReactNode[]
  rows: ReactNode[][]
  /** One a column, where they are told. */
  alignments?: readonly (string | undefined)[]
}

/** A table that scrolls sideways where it is too wide. */
export function DataTable({ head, rows, alignments = [] }: DataTableProps) {
  const cells = (Cell: 'th' | 'td', contents: ReactNode[]) =>
    contents.map((content, column) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a table only grows at its end.
      <Cell key={column} data-align={alignments[column]}>
        {content}
      </Cell>
    ))
  return (
    <div className={styles.box}>
      <table>
        <thead>
          <tr>{cells('th', head)}</tr>
        </thead>
        <tbody>
          {rows.map((row, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above.
            <tr key={i}>{cells('td', row)}</tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
