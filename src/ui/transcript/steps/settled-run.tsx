/*
 * Draws the finished part of a run. The items are first cut into segments in and out of the game,
 * and each becomes either plain rows or a play session card. With two or more calls, all of this
 * goes behind a summary line that opens on a click; otherwise the segments stand by themselves.
 */
import { memo, useContext, useState } from 'react'
import { sameItems } from '../../base/same-items.ts'
import { Badge } from '../../controls/badge.tsx'
import { Expand } from '../../controls/expand.tsx'
import { TranscriptLiveContext } from '../panel-context.ts'
import { actionsOf, type RunItem } from './action-op.ts'
import { ActionRow, StepThumbs } from './action-row.tsx'
import { aggregateAssetThumbIds } from './asset-thumbs.ts'
import { DiffStat } from './diff-stat.tsx'
import {
  type PlaySegment,
  playRealmFromCall,
  playSegmentWantsCard,
  playSessionHeader,
  playtestOnlyOp,
  playtestOutput,
  segmentRunItemsForPlay,
} from './play-session.ts'
import { PlaySessionGroup } from './play-session-group.tsx'
import { CategoryIcon } from './row-icons.tsx'
import styles from './settled-run.module.css'
import { StepBody, StepButton, Words } from './step-row.tsx'
import { summarizeActions } from './summary.ts'
import { ThoughtRow } from './thoughts.tsx'

const contentOf = (item: RunItem) => (item.kind === 'thought' ? item.entry : item.op)

/**
 * Compares the entries and ops inside the items, so new wrappers around the same contents cause no
 * redraw.
 */
const holdTheSame = (one: { items: RunItem[] }, other: { items: RunItem[] }) =>
  sameItems(one.items.map(contentOf), other.items.map(contentOf))

/** A run whose calls are done: one line for several calls, which opens up into each of them. */
export const SettledRun = memo(function SettledRun({ items }: { items: RunItem[] }) {
  // A change of this context redraws the run even when its items are the same, which is how
  // segments lose their live mark when the turn ends.
  const isLive = useContext(TranscriptLiveContext)
  const [open, setOpen] = useState(false)
  const ops = actionsOf(items)
  const rows = segmentRunItemsForPlay(items, isLive).map((segment, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a run only grows at its end.
    <Segment key={i} segment={segment} />
  ))
  // Must stay below the hooks, since a run can grow from one call to two and React needs the same
  // hooks on each draw.
  if (ops.length < 2) return rows

  const { clauses, added, removed } = summarizeActions(ops)
  const [first = '', ...others] = clauses.map(({ text }) => text)
  // The first word becomes the lead and all else the detail: the clauses "Read 3 scripts" and "ran
  // Luau" would give "Read" and "3 scripts, ran Luau".
  const [lead = '', ...rest] = first.split(' ')
  return (
    <div>
      <StepButton
        glyph={ops[0] && <CategoryIcon category={ops[0].category} />}
        open={open}
        onClick={() => setOpen(!open)}
      >
        <Words lead={lead} detail={[rest.join(' '), ...others].join(', ')} />
        <DiffStat added={added} removed={removed} />
      </StepButton>
      <Expand open={open}>
        <StepBody>{rows}</StepBody>
      </Expand>
      {!open && <StepThumbs ids={aggregateAssetThumbIds(ops)} />}
    </div>
  )
}, holdTheSame)

/**
 * A play segment too small for a card, such as a lone start, is drawn like any other steps.
 */
function Segment({ segment: { items, play, live } }: { segment: PlaySegment }) {
  if (!play || !playSegmentWantsCard(items)) return <Items items={items} />
  const header = playSessionHeader(items, live)
  // A lone playtest that ran shows its cleaned output in place of its row. One that still runs
  // gives undefined here and keeps its row.
  const playtest = playtestOnlyOp(items)
  return playtest ? (
    <PlaySessionGroup header={header} live={live} consoleText={playtestOutput(playtest.result?.text)} />
  ) : (
    <PlaySessionGroup header={header} live={live}>
      <Items items={items} realms />
    </PlaySessionGroup>
  )
}

/**
 * Badges are asked for only inside a session card, where steps on the server and the client can
 * stand side by side.
 */
const Items = ({ items, realms = false }: { items: RunItem[]; realms?: boolean }) =>
  items.map((item) => {
    if (item.kind === 'thought') return <ThoughtRow key={item.entry.id} entry={item.entry} />
    const realm = realms && playRealmFromCall(item.op.call)
    const row = <ActionRow key={item.op.call.id} op={item.op} />
    if (!realm) return row
    // The key moves to the outer element, since React looks for it only there.
    return (
      <div key={item.op.call.id} className={styles.inRealm}>
        <Badge>{realm}</Badge>
        {row}
      </div>
    )
  })
