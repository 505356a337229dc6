import { pageFile, readPageFile } from '../page-files.ts'

/** The page's own origin: secure, with lasting storage, and never looked up in any network. */
export const PAGE_ORIGIN = 'https://orvane.localhost'

/** The document of a window in which no page is loaded yet, or that only shows a message box. */
const EMPTY_DOCUMENT = pageFile(200, 'text/html', '<!doctype html><title>Orvane</title>')

/** The file at this address of the page's origin, in the form in which the browser takes it. */
export async function answerFromFolder(folder: string | undefined, address: string) {
  const { status, headers, body } = folder ? await readPageFile(folder, address) : EMPTY_DOCUMENT
  return {
    responseCode: status,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: body.toString('base64'),
  }
}
