import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { errorMessage, type Outcome, refuse } from '../../../shared/outcome.ts'
import { agentFn } from '../../base/bridges.ts'
import type { MessageImage } from '../../transcript/log-entry.ts'
import type { ComposerAttachment } from './page-memory.ts'

/** Keeps the images of a message with the application, which then knows them by their ids. */
export async function saveImages(
  bridge: Tesselyn,
  attachments: readonly ComposerAttachment[],
): Promise<Outcome<{ images: MessageImage[] }>> {
  const images: MessageImage[] = []
  try {
    for (const { data, mimeType, previewUrl } of attachments) {
      const saved = await bridge.saveChatImage(data, mimeType)
      if (!saved.ok) return saved
      images.push({ id: saved.id, mimeType: saved.mimeType, previewUrl })
    }
    return { ok: true, images }
  } catch (cause) {
    return refuse(errorMessage(cause))
  }
}

/** The images of a message that was sent, as the composer holds them; undefined when one of them is gone. */
export async function loadImages(
  bridge: Tesselyn,
  images: readonly MessageImage[] = [],
): Promise<ComposerAttachment[] | undefined> {
  const load = agentFn(bridge, 'loadChatImage')
  const read: ComposerAttachment[] = []
  try {
    for (const { id, previewUrl } of images) {
      const image = await load?.(id)
      if (!image?.ok) return undefined
      const { data, mimeType } = image
      read.push({
        localId: id,
        name: id,
        mimeType,
        data,
        previewUrl: previewUrl ?? `data:${mimeType};base64,${data}`,
      })
    }
    return read
  } catch {
    return undefined
  }
}
