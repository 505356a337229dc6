/*
 * Draws a still picture of a chat window that shows how far the agent gets under each autonomy
 * setting. The setting picks the finished steps and the one in progress from a table, and every
 * setting but `all` adds a card that waits for approval. The table is typed by the setting, so a
 * new choice does not compile until it has a row here. The turn is keyed by the setting and is
 * mounted afresh when that changes. All of it is hidden from assistive technology, so nothing here
 * may carry information of its own.
 */
import { IconCheck, IconPlus, IconScript, IconSearch, IconSend, IconSquarePen, IconTerminal } from '../base/icons.tsx'
import { AgentWorkingOrb } from '../effects/orb/agent-working-orb.tsx'
import { DiffStat } from '../transcript/steps/diff-stat.tsx'
import styles from './preview.module.css'
import type { Autonomy } from './setup-choices.ts'

/** How far the agent gets by itself with the same request. */
const STEPS: Record<Autonomy, { finished: string[]; live: string }> = {
  ask: { finished: [], live: 'Editing PlayerController' },
  edits: { finished: ['Edited PlayerController'], live: 'Running a command' },
  all: { finished: ['Edited PlayerController', 'Ran a command', 'Played it to check'], live: 'Writing the summary' },
}

/** A miniature of the working window that shows what the chosen autonomy means. */
export const Preview = ({ style }: { style: Autonomy }) => (
  <div className={styles.window} aria-hidden>
    <div className={styles.sidebar}>
      <div className={styles.lights}>
        <span />
        <span />
        <span />
      </div>
      <p>
        <IconSquarePen size={14} /> New chat
      </p>
      <p>
        <IconSearch size={14} /> Search
      </p>
      <p className={styles.open}>Double jump</p>
      <p>Shop UI</p>
      <p>Spawn points</p>
    </div>
    <div className={styles.chat}>
      <p className={styles.message}>Add a double jump to my obby</p>
      <div key={style} className={styles.turn}>
        {STEPS[style].finished.map((step) => (
          <p key={step} className={styles.step}>
            <IconCheck size={14} /> <span>{step}</span>
          </p>
        ))}
        <p className={styles.step}>
          <AgentWorkingOrb state="working" /> <span>{STEPS[style].live}</span>
        </p>
        {style !== 'all' && <Review isEdit={style === 'ask'} />}
      </div>
      <div className={styles.composer}>
        <p>Ask anything or describe a task</p>
        <div className={styles.line}>
          <IconPlus size={14} />
          <span className={styles.pill} style={{ width: 92 }} />
          <span className={styles.send}>
            <IconSend size={12} />
          </span>
        </div>
      </div>
    </div>
  </div>
)

/**
 * The card matches the live step: the script edit with its line counts and four bars for `ask`,
 * the command with three bars for `edits`. Bar widths double as React keys, so they have to differ
 * from one another. Reject and Approve are plain spans that cannot be clicked or focused.
 */
const Review = ({ isEdit }: { isEdit: boolean }) => (
  <div className={styles.review}>
    <div className={styles.line}>
      {isEdit ? <IconScript size={14} /> : <IconTerminal size={14} />}
      {isEdit ? 'Edit PlayerController' : 'Run a command'}
      {isEdit && (
        <span className={styles.stat}>
          <DiffStat added={12} removed={3} />
        </span>
      )}
    </div>
    <div className={styles.code}>
      {['62%', '84%', '48%', ...(isEdit ? ['71%'] : [])].map((width) => (
        <span key={width} className={styles.pill} style={{ width }} />
      ))}
    </div>
    <div className={styles.line}>
      <span className={styles.pill} style={{ width: 84 }} />
      <span className={styles.reject}>Reject</span>
      <span className={styles.approve}>Approve</span>
    </div>
  </div>
)
