import type { PlanMention } from '../../../shared/plan-mentions.ts'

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
  /** By chat id, the one written last at the end; the new chat stands under an empty id. */
  draftExtras: new Map<string, DraftExtras>(),
  /** Ids of texts that a panel of this page is moving between composer, queue and chat. */
  movingTexts: new Set<string>(),
})

export type PageMemory = ReturnType<typeof createPageMemory>

export const pageMemory = createPageMemory()
