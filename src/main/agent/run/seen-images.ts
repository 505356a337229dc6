/*
 * Filters the pictures out of a tool result of unknown shape, checking each field before it is
 * used, and returns the ids under which they were saved.
 */
import type { SeenImage } from '../../../shared/agent-events.ts'
import { isRecord } from '../../../shared/outside-data.ts'

type SaveImage = (base64: string, mimeType: string) => { id: string } | Promise<{ id: string }>

/** Keeps the pictures of a tool result, so that the chat can show what the agent saw. */
export async function saveSeenImages(content: unknown, save: SaveImage): Promise<SeenImage[]> {
  const images: SeenImage[] = []
  // Content that is no array, such as a plain text, yields an empty list.
  for (const block of Array.isArray(content) ? content.filter(isRecord) : []) {
    const { type, source } = block
    if (type !== 'image' || !isRecord(source) || source.type !== 'base64') continue
    if (typeof source.data !== 'string' || !source.data) continue
    const mimeType = typeof source.media_type === 'string' ? source.media_type : 'image/png'
    try {
      // Saved one after another, so the ids keep the order of the blocks.
      const { id } = await save(source.data, mimeType)
      images.push({ id, mimeType })
    } catch (cause) {
      console.warn('[agent] picture not kept', { cause })
    }
  }
  return images
}
