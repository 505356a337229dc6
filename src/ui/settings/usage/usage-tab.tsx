/*
 * Shows the usage of a chosen time range. Each change of range asks for a summary, which goes into
 * a store outside the components and is drawn from there, so it outlasts the tab being closed.
 * Until the new summary arrives the last report stays on screen, and the skeleton appears only
 * when there is none yet. `UsageReport` draws everything from one summary and its range, without
 * loading anything itself.
 */
import { Tabs } from '@base-ui/react/tabs'
import { useEffect, useState } from 'react'
import type { UsageRange, UsageSummary } from '../../../shared/usage.ts'
import { tesselyn } from '../../base/bridges.ts'
import { IconUsage } from '../../base/icons.tsx'
import { change, createStore, useStore } from '../../base/store.ts'
import { Button } from '../../controls/button.tsx'
import choiceStyles from '../../controls/choice-group.module.css'
import { EmptyState } from '../../controls/empty-state.tsx'
import { Note } from '../../controls/note.tsx'
import { SettingsBlock, SettingsSection } from '../../controls/rows.tsx'
import { Skeleton } from '../../controls/skeleton.tsx'
import { DailyChart, ModelName } from './daily-chart.tsx'
import { activityRows, formatNumber, groupModels, namedModelIds, sumOf, tilesOf } from './usage-figures.ts'
import styles from './usage-tab.module.css'

const RANGES: readonly { id: UsageRange; label: string }[] = [
  { id: 'today', label: 'Today' },
  { id: '7d', label: '7 days' },
  { id: '30d', label: '30 days' },
  { id: 'all', label: 'All time' },
]

/**
 * Ends the headline, as in "48 lines edited today".
 */
const RANGE_PHRASE: Record<UsageRange, string> = {
  today: 'today',
  '7d': 'in the last 7 days',
  '30d': 'in the last 30 days',
  all: 'in total',
}

/**
 * Of six activities four are shown, and the button reads "Show 2 more". With four or fewer there
 * is no button.
 */
const COLLAPSED_ROWS = 4

/** The last summary of each range, so that a range that was seen before is drawn at once. */
const summaries = createStore<Partial<Record<UsageRange, UsageSummary>>>({})

/**
 * Asks again even for a range that is already stored. The old summary is shown meanwhile and
 * replaced when the answer comes.
 */
function useUsageSummary(range: UsageRange) {
  const [hasFailed, setHasFailed] = useState(false)
  useEffect(() => {
    // Guards only the failure. A late summary is stored under its own range and is right whichever
    // range is on screen, but a late failure would be blamed on the wrong one.
    let isCurrent = true
    setHasFailed(false)
    tesselyn()
      .getUsageStats(range)
      .then(
        (summary) => change(summaries, { [range]: summary }),
        () => isCurrent && setHasFailed(true),
      )
    return () => {
      isCurrent = false
    }
  }, [range])
  // Both can be set at once: after a failed reload the summary is still the earlier one.
  return { summary: useStore(summaries, (known) => known[range]), hasFailed }
}

export function UsageTab() {
  const [range, setRange] = useState<UsageRange>('30d')
  const { summary, hasFailed } = useUsageSummary(range)
  // Stays until the next range has arrived, so that the page does not jump.
  const [lastShown, setLastShown] = useState(summary && { summary, range })
  // Setting state while rendering makes React render again before anything is painted, and
  // comparing the summaries ends that after one round. The range is kept beside its summary, so
  // the headline names the period of the figures shown and not the tab just chosen.
  if (summary && summary !== lastShown?.summary) setLastShown({ summary, range })

  // The error needs a failure and no stored summary for this range. The single panel takes the
  // chosen range as its value, so it belongs to whichever tab is active.
  return (
    <Tabs.Root className={styles.stack} value={range} onValueChange={setRange}>
      <Tabs.List className={`${choiceStyles.segments} ${styles.ranges}`} aria-label="Time range" activateOnFocus>
        {RANGES.map(({ id, label }) => (
          <Tabs.Tab key={id} value={id} className={choiceStyles.segment}>
            {label}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      <Tabs.Panel value={range} className={styles.stack}>
        {!summary && hasFailed ? (
          <Note kind="error">Usage could not be loaded. Close and reopen Settings to try again.</Note>
        ) : lastShown ? (
          <UsageReport {...lastShown} />
        ) : (
          <UsageSkeleton />
        )}
      </Tabs.Panel>
    </Tabs.Root>
  )
}

const Tile = ({ value, label }: { value: string; label: string }) => (
  <div className={styles.tile}>
    <dt>{label}</dt>
    <dd>{value}</dd>
  </div>
)

/**
 * Six tiles, as many as `tilesOf` can give, hold the space. They are hidden from assistive
 * technology, which hears just the label of the first block.
 */
const UsageSkeleton = () => (
  <div className={styles.stack} aria-busy>
    <Skeleton height="14rem" radius={10} label="Loading usage" />
    <div className={styles.tiles} aria-hidden>
      {[1, 2, 3, 4, 5, 6].map((tile) => (
        <div key={tile} className={styles.tile}>
          <Skeleton width="70%" height={12} />
          <Skeleton width="40%" height={22} style={{ marginBottom: 10 }} />
        </div>
      ))}
    </div>
  </div>
)

export function UsageReport({ summary, range }: { summary: UsageSummary; range: UsageRange }) {
  // Kept while the report stays mounted, so a change between loaded ranges does not fold the list.
  const [isExpanded, setIsExpanded] = useState(false)
  // Comes after the hook, which has to run on every render. Chats or lines read alone do not count
  // as activity.
  if (summary.runs + summary.scriptEdits + summary.playtests === 0) return <NoActivity range={range} />

  // The chart and the list of models share these ids, so both single out the same models.
  const namedIds = namedModelIds(summary)
  const activity = activityRows(summary)
  // The chart is left out when no day has runs, as after script edits alone. Percentages are
  // rounded one by one and need not add up to 100: three equal models show 33% each. Their total
  // cannot be zero where it divides, because `groupModels` leaves out models without runs and then
  // there is no row to draw.
  return (
    <>
      {summary.daily.some(({ runs }) => runs > 0) && (
        <SettingsSection>
          <div className={styles.overview}>
            <p className={styles.headline}>
              <strong>{formatNumber(summary.linesAdded)}</strong> {summary.linesAdded === 1 ? 'line' : 'lines'} edited{' '}
              {RANGE_PHRASE[range]}
            </p>
            <Note className={styles.caption}>Runs per day</Note>
            <DailyChart daily={summary.daily} shown={namedIds} />
          </div>
        </SettingsSection>
      )}
      <dl className={styles.tiles}>
        {tilesOf(summary).map((tile) => (
          <Tile key={tile.label} {...tile} />
        ))}
      </dl>
      <div className={styles.lists}>
        {summary.models.length > 0 && (
          <SettingsSection title="Models">
            <SettingsBlock>
              {groupModels(summary.models, namedIds).map(({ id, count }) => (
                <p key={id} className={styles.figure}>
                  <ModelName id={id} /> <span>{Math.round((count * 100) / sumOf(summary.models))}%</span>
                </p>
              ))}
            </SettingsBlock>
          </SettingsSection>
        )}
        {activity.length > 0 && (
          <SettingsSection title="Activity">
            <SettingsBlock>
              {(isExpanded ? activity : activity.slice(0, COLLAPSED_ROWS)).map(({ label, count }) => (
                <p key={label} className={styles.figure}>
                  <span className={styles.noun}>{label}</span> <span>{formatNumber(count)}</span>
                </p>
              ))}
              {activity.length > COLLAPSED_ROWS && (
                <Button kind="ghost" size="small" className={styles.more} onClick={() => setIsExpanded(!isExpanded)}>
                  {isExpanded ? 'Show less' : `Show ${activity.length - COLLAPSED_ROWS} more`}
                </Button>
              )}
            </SettingsBlock>
          </SettingsSection>
        )}
      </div>
    </>
  )
}

/**
 * For all time there is no longer range to suggest, so that text speaks only of building
 * something.
 */
const NoActivity = ({ range }: { range: UsageRange }) => (
  <SettingsSection>
    <EmptyState
      icon={<IconUsage size={20} />}
      title={range === 'all' ? 'No activity yet' : 'No activity in this period'}
      detail={
        range === 'all'
          ? 'Ask Orvane to build something and your totals will appear here.'
          : 'Try a longer range, or ask Orvane to build something.'
      }
    />
  </SettingsSection>
)
