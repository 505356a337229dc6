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
  /** By the name under which a chat's texts are remembered; the one written last is the last. */
  draftExtras: new Map<string, DraftExtras>(),
  /** The open panels, by the name that each has while its chat is new. They answer whether they took texts over. */
  openDrafts: new Map<string, () => boolean>(),
  /** Ids of texts that a panel of this page is moving between composer, queue and chat. */
  movingTexts: new Set<string>(),
  /** What an earlier page left on its way is settled before a chat is read that it may belong to. */
  settleInTurn: createQueue(),
})

export type PageMemory = ReturnType<typeof createPageMemory>

export const pageMemory = createPageMemory()
