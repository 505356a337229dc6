/*
 * Draws the runs per day as bars split by model, with an axis and a tip for the hovered day. Each
 * day's counts are grouped into segments, and the busiest day sets the top of the axis, against
 * which all bars are measured. The hovered index is the only state.
 */
import { useState } from 'react'
import { countOf } from '../../../shared/text.ts'
import type { UsageSummary } from '../../../shared/usage.ts'
import styles from './daily-chart.module.css'
import {
  formatNumber,
  groupModels,
  type ModelCount,
  modelColor,
  modelLabel,
  niceMax,
  shortDay,
  sumOf,
} from './usage-figures.ts'

/** A single run stays visible beside a day of a thousand. */
const MIN_BAR_PERCENT = 3

interface Column {
  day: string
  segments: ModelCount[]
  count: number
}

interface DailyChartProps {
  /**
   * Oldest day first: the left label is taken from the first entry, while the right one reads
   * "Today" whatever the last entry is.
   */
  daily: UsageSummary['daily']
  /** Ids of the models with a colour of their own. All others are one segment. */
  shown: readonly string[]
}

export function DailyChart({ daily, shown }: DailyChartProps) {
  // -1 stands for no column: `columns[-1]` is undefined, so no tip is drawn.
  const [hoveredIndex, setHoveredIndex] = useState(-1)
  const columns = daily.map(({ day, models }): Column => {
    const counts = Object.entries(models).map(([id, count]) => ({ id, count }))
    return { day, segments: groupModels(counts, shown), count: sumOf(counts) }
  })
  // Without days `Math.max` gives -Infinity, which `niceMax` turns into 1, so heights are never
  // divided by zero. A busiest day of 12 runs gives a top of 20 and a bar of 60%.
  const top = niceMax(Math.max(...columns.map(({ count }) => count)))
  // The middle is labelled only where it is a whole number: 20 gives 20, 10 and 0, but 5 gives
  // just 5 and 0.
  const ticks = top % 2 === 0 ? [top, top / 2, 0] : [top, 0]
  // The tip is centred on its column. Of 30 days, index 5 gives 5.5 / 30, about 0.18, which counts
  // as near the left edge.
  const hovered = columns[hoveredIndex]

  return (
    <div className={styles.chart} role="img" aria-label={`Runs per day, split by model, ${sumOf(columns)} in total`}>
      <div className={styles.ticks}>
        {ticks.map((tick) => (
          <span key={tick}>{formatNumber(tick)}</span>
        ))}
      </div>
      <div className={styles.plot} data-has-middle={ticks.length > 2} onPointerLeave={() => setHoveredIndex(-1)}>
        {columns.map(({ day, segments, count }, index) => (
          <div
            key={day}
            className={styles.column}
            role="img"
            aria-label={`${day}: ${count} runs`}
            onPointerEnter={() => setHoveredIndex(index)}
          >
            {count > 0 && (
              <div className={styles.bar} style={{ height: `${Math.max(MIN_BAR_PERCENT, (count / top) * 100)}%` }}>
                {segments.map(({ id, count }) => (
                  <span key={id} style={{ flexGrow: count, background: modelColor(id) }} />
                ))}
              </div>
            )}
          </div>
        ))}
        {hovered && hovered.count > 0 && <Tip {...hovered} centre={(hoveredIndex + 0.5) / columns.length} />}
      </div>
      <div className={styles.days} data-single={daily.length === 1}>
        <span>{daily[0] && shortDay(daily[0].day)}</span>
        <span>Today</span>
      </div>
    </div>
  )
}

/**
 * The colour is handed to the stylesheet as the custom property `--dot`.
 */
export const ModelName = ({ id }: { id: string }) => (
  <span className={styles.model} style={{ '--dot': modelColor(id) }}>
    {modelLabel(id)}
  </span>
)

/** `centre` is a share of the plot's width. Near an edge the tip shifts inward. */
const Tip = ({ day, segments, count, centre }: Column & { centre: number }) => (
  <div
    className={styles.tip}
    style={{ left: `${centre * 100}%`, translate: centre < 0.2 ? '-10%' : centre > 0.8 ? '-90%' : '-50%' }}
  >
    <strong>{shortDay(day)}</strong>
    {segments.toReversed().map(({ id, count }) => (
      <p key={id}>
        <ModelName id={id} />
        {formatNumber(count)}
      </p>
    ))}
    {segments.length > 1 && <p className={styles.total}>{countOf(count, 'run')}</p>}
  </div>
)
