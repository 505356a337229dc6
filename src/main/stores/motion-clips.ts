/*
 * Keeps each clip in its own folder under `ui-motion` and turns it back into data URLs. Saving
 * makes a random id and writes the GIF, then its meta file. Reading starts from the meta file,
 * takes the GIF if there is one, and otherwise collects numbered frames.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fieldsOf, numberOf, parseJson, textOf } from '../../shared/outside-data.ts'
import { MEDIA_ID } from './screenshots.ts'

export interface MotionClip {
  id: string
  frameCount: number
}

const GIF_FILE = 'anim.gif'
const META_FILE = 'meta.json'

/** The motion clips of all chats, a folder each. Messages hold only their ids. */
export function createMotionStore({ dataFolder }: { dataFolder: string }) {
  const motionDir = (id: string) => join(dataFolder, 'ui-motion', id)

  return {
    /** Fails when the clip cannot be written. */
    async saveMotionGif(bytes: Uint8Array, frameCount: number): Promise<MotionClip> {
      const id = randomUUID()
      const folder = motionDir(id)
      await mkdir(folder, { recursive: true })
      await writeFile(join(folder, GIF_FILE), bytes)
      // Written last: if the GIF cannot be written there is no meta file, and the clip reads as
      // null.
      await writeFile(join(folder, META_FILE), JSON.stringify({ format: 'gif', mimeType: 'image/gif', frameCount }))
      return { id, frameCount }
    },

    /** One GIF, or the single frames of a clip that an earlier version stored; null when the clip is not whole. */
    async listMotionFrameDataUrls(id: string): Promise<string[] | null> {
      // Must come before `motionDir`, as `join` would resolve a `..` in the id.
      if (!MEDIA_ID.test(id)) return null
      const folder = motionDir(id)
      const has = (file: string) => existsSync(join(folder, file))
      const dataUrl = async (file: string, type: string) =>
        `data:${type};base64,${await readFile(join(folder, file), 'base64')}`

      const meta = has(META_FILE) ? parseJson(await readFile(join(folder, META_FILE), 'utf8')) : undefined
      if (meta === undefined) return null
      if (has(GIF_FILE)) return [await dataUrl(GIF_FILE, 'image/gif')]
      const { format, mimeType, frameCount } = fieldsOf(meta)
      // The record promises a GIF that is gone, so frames are not tried.
      if (format === 'gif') return null

      const frames: string[] = []
      // A count that is missing gives 0 rounds, and the empty list then becomes null.
      for (let index = 0; index < (numberOf(frameCount) ?? 0); index += 1) {
        // Index 7 gives `frame-007.png`; from 1000 on the number simply grows longer. The name
        // ends in `.png` whatever type the meta file states.
        const file = `frame-${String(index).padStart(3, '0')}.png`
        if (!has(file)) return null
        frames.push(await dataUrl(file, textOf(mimeType) || 'image/png'))
      }
      return frames.length > 0 ? frames : null
    },
  }
}

export type MotionStore = ReturnType<typeof createMotionStore>
