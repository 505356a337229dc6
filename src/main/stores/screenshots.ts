import { randomUUID } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../shared/outside-data.ts'

/** Nothing else reaches the file system, so that an id from the page never names a file elsewhere. */
export const MEDIA_ID = /^[0-9a-f-]{36}$/i
const ALLOWED_EXTS = ['png', 'jpg', 'webp', 'gif']

/** The pictures of all chats, each a file beside a record of its type. Messages hold only their ids. */
export function createScreenshotStore({ dataFolder }: { dataFolder: string }) {
  const folder = join(dataFolder, 'ui-screenshots')

  async function readUiScreenshot(id: string): Promise<{ mimeType: string; base64: string } | null> {
    if (!MEDIA_ID.test(id)) return null
    try {
      const { mimeType, ext } = readNote(await readFile(join(folder, `${id}.json`), 'utf8'))
      if (!ALLOWED_EXTS.includes(ext)) return null
      return { mimeType, base64: await readFile(join(folder, `${id}.${ext}`), 'base64') }
    } catch {
      // The page handles a picture that no longer exists.
      return null
    }
  }

  return {
    readUiScreenshot,

    /** Fails when the picture cannot be written. */
    async saveUiScreenshot(base64: string, mimeType: string): Promise<{ id: string; absPath: string }> {
      const id = randomUUID()
      const ext = extensionOf(mimeType)
      const absPath = join(folder, `${id}.${ext}`)
      await mkdir(folder, { recursive: true })
      await writeFile(absPath, base64, 'base64')
      await writeFile(join(folder, `${id}.json`), JSON.stringify({ mimeType, ext }))
      return { id, absPath }
    },

    async uiScreenshotDataUrl(id: string): Promise<string | null> {
      const image = await readUiScreenshot(id)
      return image && `data:${image.mimeType};base64,${image.base64}`
    },
  }
}

export type ScreenshotStore = ReturnType<typeof createScreenshotStore>

function extensionOf(mimeType: string): string {
  if (/jpe?g/.test(mimeType)) return 'jpg'
  return ['webp', 'gif'].find((type) => mimeType.includes(type)) ?? 'png'
}

function readNote(text: string): { mimeType: string; ext: string } {
  const plain = { mimeType: 'image/png', ext: 'png' }
  try {
    const note: unknown = JSON.parse(text)
    if (!isRecord(note)) return plain
    const { mimeType, ext } = note
    return {
      mimeType: typeof mimeType === 'string' ? mimeType : plain.mimeType,
      ext: typeof ext === 'string' ? ext : plain.ext,
    }
  } catch {
    return plain
  }
}
