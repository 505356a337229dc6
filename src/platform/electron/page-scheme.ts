import { basename, dirname } from 'node:path'
import type * as Electron from 'electron'
import { readPageFile } from '../page-files.ts'

const SCHEME = 'orvane'

/**
 * Serves the page from a scheme of our own: under "file:", its policy's 'self' would be the whole disk. The shipped
 * page and installed bundles share this origin, and with it their storage. Call before Electron is ready.
 */
export function createPageScheme(protocol: Electron.Protocol) {
  protocol.registerSchemesAsPrivileged([
    { scheme: SCHEME, privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true } },
  ])
  let folder = ''

  async function answer({ url }: Request): Promise<Response> {
    const { status, headers, body } = await readPageFile(folder, url)
    return new Response(new Uint8Array(body), { status, headers })
  }

  return {
    /** Serves this entry's folder from now on, and returns the entry's address. */
    serve(entry: string): string {
      if (!folder) protocol.handle(SCHEME, answer)
      folder = dirname(entry)
      return `${SCHEME}://app/${encodeURIComponent(basename(entry))}`
    },
  }
}

export type PageScheme = ReturnType<typeof createPageScheme>
