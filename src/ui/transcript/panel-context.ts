import { createContext, useContext, useEffect, useEffectEvent } from 'react'

/** Whether the chat panel around is the one on screen. */
export const PanelMediaActiveContext = createContext(true)

/** Whether the turn around is on screen or near it. */
export const NearContext = createContext(true)

/** Whether pictures are worth their memory: only where somebody can see them. */
export function usePanelMediaActive(): boolean {
  const isActive = useContext(PanelMediaActiveContext)
  const isNear = useContext(NearContext)
  return isActive && isNear
}

/** Closes what lies over the whole window once its chat leaves the screen: over another chat it would mislead. */
export function useCloseWithPanel(close: () => void): void {
  const isActive = useContext(PanelMediaActiveContext)
  const closeNow = useEffectEvent(close)
  useEffect(() => {
    if (!isActive) closeNow()
  }, [isActive])
}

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

/** What the rows of a chat ask of its panel. The functions stay the same for the panel's life. */
export interface TranscriptActions {
  onOpenMemory?: () => void
  /** Shows the subagent that the call with this row id started. */
  onOpenDelegate?: (callId: string) => void
  onPickNextStep?: (task: string) => void
  /** Milliseconds of work between two times, without the waits for the user. */
  getActiveElapsed: (anchor: number, end?: number) => number
}
export const TranscriptActionsContext = createContext<TranscriptActions>({
  getActiveElapsed: (anchor, end = Date.now()) => end - anchor,
})
