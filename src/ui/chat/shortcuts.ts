import { type RefObject, useEffect } from 'react'
import { isComposing, isEditable, type Keybindings, matchesWindowBinding } from '../base/keybindings.ts'
import { isInPopup } from '../controls/popups.ts'
import { composerTypingGuardActive } from '../transcript/review/typing-guard.ts'
import type { ChatController, ChatPanelState } from './panel/controller.ts'
import { hasWords } from './panel/draft.ts'

type Waiting = Pick<ChatPanelState, 'review' | 'pendingPlanDraft' | 'input' | 'busy'>

/** What the key for yes does now. "hold": the composer's words would be lost, so nothing is approved. */
export function confirmAction(
  { review, pendingPlanDraft, busy, ...draft }: Waiting,
  isTyping: boolean,
): 'approve' | 'build' | 'hold' | 'send' | undefined {
  const isWritten = hasWords(draft)
  if (!review && !pendingPlanDraft) return isWritten && !busy ? 'send' : undefined
  if (isTyping) return undefined
  if (isWritten && review?.review.kind !== 'plan-mode') return 'hold'
  return !review || review.review.kind === 'plan' ? 'build' : 'approve'
}

/** Whether the key for no rejects a card now. A plan is answered in words or discarded on its card. */
export const isRejectable = ({ review }: Pick<Waiting, 'review'>, isTyping: boolean): boolean =>
  review !== undefined && !isTyping && review.review.kind !== 'plan'

interface ChatShortcuts {
  panel: ChatController
  /** Where the user writes messages. */
  field: RefObject<HTMLElement | null>
  bindings: Keybindings
  onBackgroundSend: () => void
}

/** Answers the card of the chat by key, wherever the focus is, except in another text field. */
export function useChatShortcuts({ panel, field, bindings, onBackgroundSend }: ChatShortcuts): void {
  useEffect(() => {
    function confirm(): boolean {
      const action = confirmAction(panel.get(), composerTypingGuardActive())
      if (action === 'approve') void panel.approve()
      if (action === 'build') void panel.approvePlanBuild()
      if (action === 'send' && panel.trySend()) onBackgroundSend()
      return action !== undefined
    }
    function reject(): boolean {
      const isMeant = isRejectable(panel.get(), composerTypingGuardActive())
      if (isMeant) void panel.reject()
      return isMeant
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
      if (isEditable(event.target) && event.target !== field.current) return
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
  }, [panel, field, bindings, onBackgroundSend])
}
