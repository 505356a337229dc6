/*
 * Draws a result as a section with an optional title and its blocks in the order given. `Block`
 * picks the markup by the type of each block, and hands tables on to the data table that messages
 * have too. Without a title the section is still announced, as 'Result'.
 */
import type { ShowResultBlock, ShowResultValue } from '../../../shared/result-cards.ts'
import { DataTable } from '../message/data-table.tsx'
import styles from './result-card.module.css'

/** Figures, colours and tables that the agent shows as its result. */
export const ResultCard = ({ title, blocks }: ShowResultValue) => (
  <section className={styles.card} aria-label={title || 'Result'}>
    {title && <h3 className={styles.title}>{title}</h3>}
    {blocks.map((block, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the blocks of a result never move.
      <Block key={i} block={block} />
    ))}
  </section>
)

function Block({ block }: { block: ShowResultBlock }) {
  switch (block.type) {
    case 'table':
      return <DataTable head={block.columns} rows={block.rows} />
    case 'swatches':
      // The colour is also written out, so it can be read where the patch can't show it: browsers
      // ignore a colour that is not valid CSS.
      return (
        <ul className={styles.swatches}>
          {block.items.map(({ label, color }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above.
            <li key={i}>
              <span className={styles.patch} style={{ backgroundColor: color }} />
              <span>{label}</span>
              <code>{color}</code>
            </li>
          ))}
        </ul>
      )
    case 'stats':
      // HTML allows a div in a dl to group a term with its value, which keeps each figure together
      // for styling.
      return (
        <dl className={styles.stats}>
          {block.items.map(({ label, value }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above.
            <div key={i}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )
  }
}
