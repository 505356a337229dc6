import { useEffect } from 'react'
import { isComposing, type Keybindings, matchesWindowBinding } from '../base/keybindings.ts'
import { isInPopup } from '../controls/popups.ts'
import { composerTypingGuardActive } from '../transcript/review/typing-guard.ts'
import type { ChatController, ChatPanelState } from './panel/controller.ts'

type Waiting = Pick<ChatPanelState, 'review' | 'pendingPlanDraft' | 'input' | 'busy'>

/** What the key for yes does now. "hold": the composer's words would be lost, so nothing is approved. */
export function confirmAction(
  { review, pendingPlanDraft, input, busy }: Waiting,
  isTyping: boolean,
): 'approve' | 'build' | 'hold' | 'send' | undefined {
  const isWritten = input.trim() !== ''
  if (!review && !pendingPlanDraft) return isWritten && !busy ? 'send' : undefined
  if (isTyping) return undefined
  if (!review || review.review.kind === 'plan') return 'build'
  return isWritten && review.review.kind !== 'plan-mode' ? 'hold' : 'approve'
}

/** What the key for no does now. A plan is answered in words or discarded on its card. */
export function rejectAction({ review }: Pick<Waiting, 'review'>, isTyping: boolean): 'stay' | 'reject' | undefined {
  if (!review || isTyping || review.review.kind === 'plan') return undefined
  return review.review.kind === 'plan-mode' ? 'stay' : 'reject'
}

/** Answers the chat's card from anywhere in the window. */
export function useChatShortcuts(panel: ChatController, bindings: Keybindings, onBackgroundSend: () => void): void {
  useEffect(() => {
    function confirm(): boolean {
      const action = confirmAction(panel.get(), composerTypingGuardActive())
      if (action === 'approve') void panel.approve()
      if (action === 'build') void panel.approvePlanBuild()
      if (action === 'send' && panel.trySend()) onBackgroundSend()
      return action !== undefined
    }
    function reject(): boolean {
      const action = rejectAction(panel.get(), composerTypingGuardActive())
      if (action === 'stay') void panel.reject()
      if (action === 'reject') void panel.reject(panel.get().input.trim() || undefined)
      return action !== undefined
    }
    function cycleRunMode(): boolean {
      panel.cycleRunMode()
      return true
    }

    function press(event: KeyboardEvent) {
      const { panelActive, review } = panel.get()
      // The card with the questions has keys of its own.
      if (!panelActive || review?.review.kind === 'questions') return
      if (event.defaultPrevented || event.repeat || isComposing(event) || isInPopup(event.target)) return
      const answer = [
        { binding: bindings.modEnter, act: confirm },
        { binding: bindings.rejectReview, act: reject },
        { binding: bindings.cycleRunMode, act: cycleRunMode },
      ].find(({ binding }) => matchesWindowBinding(event, binding))
      if (!answer?.act()) return
      event.preventDefault()
      event.stopPropagation()
    }
    // Before the field in which the user writes.
    window.addEventListener('keydown', press, true)
    return () => window.removeEventListener('keydown', press, true)
  }, [panel, bindings, onBackgroundSend])
}
