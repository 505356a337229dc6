/*
 * Asks the bridge to notify the user of chats that wait for an answer. A change of the panels
 * announces chats that have begun to wait out of sight, and the window's loss of focus announces
 * all that wait. Nothing is watched before start(), whose returned function ends both
 * subscriptions.
 */
import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { Store } from '../../base/store.ts'
import type { ChatPanelEntry, PanelList } from './panels.ts'

interface AttentionOptions {
  bridge: Pick<Tesselyn, 'notifyNeedsInput' | 'attentionNeedsInput'>
  panels: Store<PanelList>
  chatTitle: (chatId: string) => string | undefined
  hasFocus?: () => boolean
}

type WaitingPanel = ChatPanelEntry & { chatId: string }

const isWaiting = (panel: ChatPanelEntry): panel is WaitingPanel => panel.chatId !== null && panel.status.needsInput

/** Notifies the user of chats that need an answer and are not on screen. */
export function createAttention({ bridge, panels, chatTitle, hasFocus = () => document.hasFocus() }: AttentionOptions) {
  // Panel ids as of the last look. A panel seen while waiting is included, so switching away from
  // it later announces nothing.
  let waitingBefore = new Set<string>()
  /** What each chat was announced for, until it no longer waits: its panel may be closed and opened meanwhile. */
  const announced = new Map<string, Set<string>>()

  const announce = ({ chatId, status: { label } }: WaitingPanel) =>
    bridge
      .notifyNeedsInput({
        chatId,
        title: chatTitle(chatId) ?? 'Orvane',
        body: label ?? 'Agent needs your input',
      })
      .catch((cause) => console.warn('[app] notice not shown', { chatId, cause }))

  function look() {
    const { panels: open, activePanelId } = panels.get()
    for (const panel of open) {
      if (!isWaiting(panel)) {
        if (panel.chatId !== null) announced.delete(panel.chatId)
        continue
      }
      const isSeen = panel.id === activePanelId && hasFocus()
      if (waitingBefore.has(panel.id) || isSeen) continue
      const labels = announced.get(panel.chatId) ?? new Set()
      announced.set(panel.chatId, labels)
      // A closed panel drops out of waitingBefore, so a reopened one gets this far again; the same
      // label stops it here.
      if (labels.has(panel.status.label ?? '')) continue
      labels.add(panel.status.label ?? '')
      announce(panel)
    }
    waitingBefore = new Set(open.filter(isWaiting).map(({ id }) => id))
  }

  function windowLeft() {
    const waiting = panels.get().panels.filter(isWaiting)
    // Includes the chat on screen, which look() had passed over as seen.
    for (const panel of waiting) announce(panel)
    if (waiting.length > 0) bridge.attentionNeedsInput().catch(() => {})
  }

  return {
    /** Returns the operation that ends it. */
    start(): () => void {
      const stop = panels.subscribe(look)
      window.addEventListener('blur', windowLeft)
      return () => {
        stop()
        window.removeEventListener('blur', windowLeft)
      }
    },
  }
}
