import type { PlanMention } from '../../../shared/plan-mentions.ts'
import { createQueue } from '../../../shared/queue.ts'

/** An image in the composer. It is its own preview, so nothing has to be released. */
export interface ComposerAttachment {
  localId: string
  mimeType: string
  /** Base64. */
  data: string
  /** The same as a data URL. */
  previewUrl: string
  name: string
}

/** What goes with the composer's text. */
export interface DraftExtras {
  attachments: readonly ComposerAttachment[]
  planMentions: readonly PlanMention[]
}

/** What the panels of one page share and a reload forgets. */
export const createPageMemory = () => ({
  /** The images and plan mentions of each composer, by its draft key. The one written last is at the end. */
  draftExtras: new Map<string, DraftExtras>(),
  /**
   * One function for each open panel, by the draft key that it has while its chat is new. It adopts the texts of closed
   * new chats and returns whether it could.
   */
  openDrafts: new Map<string, () => boolean>(),
  /** Ids of texts that a panel of this page is moving between composer, queue and chat. */
  movingTexts: new Set<string>(),
  /**
   * Settles the texts that an earlier page left on their way, for one panel after another. A chat is read only after
   * that, because some of the texts may belong to it.
   */
  settleInTurn: createQueue(),
})

export type PageMemory = ReturnType<typeof createPageMemory>

export const pageMemory = createPageMemory()
