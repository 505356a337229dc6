import { type RefObject, useEffect, useMemo } from 'react'
import { createPortal } from 'react-dom'
import { useFields, useStore } from '../base/store.ts'
import { derivePlanList, type PlanListItem } from '../transcript/cards/plan-list.ts'
import type { ChatPanelProps, RailPlace } from './chat-panel-props.ts'
import { focusField } from './composer/focus.ts'
import { RightRailPanel } from './lazy-transcript.ts'
import { canBuildPlan } from './panel/activity.ts'
import type { ChatController } from './panel/controller.ts'
import { hasWords } from './panel/draft.ts'
import { takesAnswer } from './panel/reviews.ts'

interface ChatRailProps extends Pick<ChatPanelProps, 'panelActive' | 'rail' | 'theme' | 'onPlansChange'> {
  panel: ChatController
  /** Where the user writes. */
  field: RefObject<HTMLElement | null>
}

/** Draws this chat's plans and subagents into the window's rail while it is open beside the chat. */
export function ChatRail({ panel, field, panelActive, rail, theme, onPlansChange }: ChatRailProps) {
  const log = useStore(panel, (state) => state.log)
  const plans = useMemo(() => derivePlanList(log), [log])
  const hasPlans = plans.length > 0
  useEffect(() => {
    if (panelActive) onPlansChange(hasPlans)
  }, [panelActive, hasPlans, onPlansChange])
  return rail && createPortal(<RailInside {...{ panel, field, plans, theme, rail }} />, rail.element)
}

interface RailInsideProps extends Pick<ChatRailProps, 'panel' | 'field' | 'theme'> {
  plans: PlanListItem[]
  rail: RailPlace
}

function RailInside({ panel, field, plans, theme, rail }: RailInsideProps) {
  const { log, busy } = useFields(panel, 'log', 'busy')
  const canBuild = useStore(panel, canBuildPlan)
  const isLocked = !useStore(panel, takesAnswer)
  const hasRevisionNote = useStore(panel, hasWords)
  return (
    <RightRailPanel
      tab={rail.tab}
      plans={plans}
      disabled={isLocked}
      hasRevisionNote={hasRevisionNote}
      theme={theme}
      onBuild={canBuild ? () => void panel.approvePlanBuild() : undefined}
      onMention={(plan) => {
        panel.addPlanMention(plan)
        requestAnimationFrame(() => focusField(field))
      }}
      log={log}
      busy={busy}
      onStop={(toolUseId) => void panel.stopSubagent(toolUseId)}
      openDelegateRequest={rail.openDelegateRequest}
    />
  )
}
