import { mkdir, writeFile } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { errorMessage, type Outcome, refuse } from '../../shared/outcome.ts'

/** Writes a file into the user's folder for downloads. One that is there already under this name stays as it is. */
export async function saveDownload(folder: string, name: string, contents: string): Promise<Outcome<{ path: string }>> {
  const { name: stem, ext } = parse(basename(name))
  try {
    await mkdir(folder, { recursive: true })
    for (let count = 1; ; count++) {
      const path = join(folder, count === 1 ? `${stem}${ext}` : `${stem} (${count})${ext}`)
      try {
        await writeFile(path, contents, { flag: 'wx' })
        return { ok: true, path }
      } catch (cause) {
        if ((cause as NodeJS.ErrnoException).code !== 'EEXIST') throw cause
      }
    }
  } catch (cause) {
    console.warn('[app] file not saved', { folder, cause })
    return refuse(errorMessage(cause))
  }
}
