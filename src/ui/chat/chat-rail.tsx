import { useEffect } from 'react'
import { createPortal } from 'react-dom'
import { useStore } from '../shell/store.ts'
import { RightRailPanel } from '../transcript/rail/right-rail-panel.tsx'
import type { ChatPanelProps } from './chat-panel.tsx'
import type { ChatPanel } from './panel/controller.ts'

interface ChatRailProps extends Pick<ChatPanelProps, 'panelActive' | 'rail' | 'onPlansChange'> {
  panel: ChatPanel
}

/** Draws this chat's plans and subagents into the window's rail while it is open beside the chat. */
export function ChatRail({ panel, panelActive, rail, onPlansChange }: ChatRailProps) {
  const hasPlans = useStore(panel, ({ log }) => log.some(({ kind }) => kind === 'plan'))
  useEffect(() => {
    if (panelActive) onPlansChange(hasPlans)
  }, [panelActive, hasPlans, onPlansChange])
  return rail && createPortal(<RailInside panel={panel} tab={rail.tab} />, rail.element)
}

function RailInside({ panel, tab }: Pick<ChatRailProps, 'panel'> & Pick<NonNullable<ChatRailProps['rail']>, 'tab'>) {
  const log = useStore(panel, (state) => state.log)
  const busy = useStore(panel, (state) => state.busy)
  return <RightRailPanel tab={tab} log={log} busy={busy} />
}
