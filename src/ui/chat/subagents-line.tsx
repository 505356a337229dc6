/*
 * Shows a small button in the chat while subagents are at work, and nothing otherwise. The active
 * ones are worked out from the chat's log and its busy flag.
 */
import { useMemo } from 'react'
import { countOf } from '../../shared/text.ts'
import { IconSubagents } from '../base/icons.tsx'
import { useFields } from '../base/store.ts'
import { Button } from '../controls/button.tsx'
import { buildDelegations, SUBAGENTS_LIST_REQUEST } from '../transcript/subagents/delegations.ts'
import type { ChatController } from './panel/controller.ts'
import styles from './subagents-line.module.css'

interface SubagentsLineProps {
  panel: ChatController
  /**
   * Gets the id of a call, or SUBAGENTS_LIST_REQUEST when several subagents are active, so the
   * receiver must handle both.
   */
  onOpenDelegate: (id: string) => void
}

/** Shows that subagents work. A press opens their view. */
export function SubagentsLine({ panel, onOpenDelegate }: SubagentsLineProps) {
  const { log, busy } = useFields(panel, 'log', 'busy')
  // Worked out again only when the log or the busy flag changes, not on each render.
  const active = useMemo(() => buildDelegations(log, busy).filter(({ status }) => status === 'active'), [log, busy])
  const [first] = active
  if (!first) return null
  return (
    <Button
      kind="ghost"
      size="small"
      className={styles.line}
      icon={<IconSubagents size={14} />}
      onClick={() => onOpenDelegate(active.length === 1 ? first.call.id : SUBAGENTS_LIST_REQUEST)}
    >
      {countOf(active.length, 'subagent')} working
    </Button>
  )
}
