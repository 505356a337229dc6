import { useState } from 'react'
import { AUTOCOMPACT_PCT, effectiveContextWindow } from '../../../shared/context-window.ts'
import { useFields, useStore } from '../../base/store.ts'
import { Button, IconButton } from '../../controls/button.tsx'
import { Popover } from '../../controls/popover.tsx'
import type { ChatController } from '../panel/controller.ts'
import styles from './context-meter.module.css'
import { compactTokens, contextNudgeLevel, shownPct } from './context-use.ts'

/** How full the agent's memory of the chat is. */
export function ContextMeter({ panel }: { panel: ChatController }) {
  const { contextTokens, activeModel, isLive } = useFields(panel, 'contextTokens', 'activeModel', 'isLive')
  const isEmpty = useStore(panel, ({ log }) => log.length === 0)
  const [open, setOpen] = useState(false)
  if (contextTokens === undefined || isEmpty) return null

  const size = effectiveContextWindow(activeModel?.contextWindow)
  const pct = shownPct((contextTokens / size) * 100)
  const level = contextNudgeLevel(contextTokens, size)
  const compact = () => {
    setOpen(false)
    panel.compact()
  }
  return (
    <Popover
      label="Context window"
      side="top"
      align="end"
      sideOffset={8}
      open={open}
      onOpenChange={setOpen}
      trigger={
        <IconButton label={`Context ${pct}%`} tooltipSide="top" className={styles.meter} data-level={level}>
          <span className={styles.ring} style={{ '--used': `${pct}%` }} />
          {`${pct}%`}
        </IconButton>
      }
    >
      <div className={styles.panel} data-level={level}>
        <p className={styles.figures}>
          <span>Context window</span>
          <span>{`${compactTokens(contextTokens)} / ${compactTokens(size)} (${pct}%)`}</span>
        </p>
        <div className={styles.bar} style={{ '--used': `${pct}%`, '--mark': `${AUTOCOMPACT_PCT}%` }} />
        <p className={styles.note}>Compacts on its own near {compactTokens((size * AUTOCOMPACT_PCT) / 100)}</p>
        <Button size="small" disabled={isLive} onClick={compact}>
          Compact now
        </Button>
      </div>
    </Popover>
  )
}
