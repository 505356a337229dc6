import { createContext, useContext } from 'react'

/** Whether the chat panel around is the one on screen. Pictures are held in memory only while it is. */
export const PanelMediaActiveContext = createContext(true)
export const usePanelMediaActive = (): boolean => useContext(PanelMediaActiveContext)

/** What a card may offer the user beyond its own chat. */
export const OfferActionContext = createContext<{ onNewChat?: () => void }>({})

interface PlanSwitchExit {
  /** The newest place in the chat where plan mode was turned on. */
  latestSwitchId?: string
  planModeOn: boolean
  onExit?: () => void
}
export const PlanSwitchExitContext = createContext<PlanSwitchExit>({ planModeOn: false })

/** Whether the turn around is still being written. */
export const TranscriptLiveContext = createContext(false)
