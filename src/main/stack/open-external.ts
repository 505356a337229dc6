import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import type { ActionResult } from '../../shared/stack.ts'

const MAX_EXTERNAL_URL_LENGTH = 2048

export const BROWSER_FAILED = 'Could not open your browser. Check your default browser and try again.'

/** Opens addresses in the user's browser; automated runs can record them, or keep the browser closed. */
export const wrapOpenExternal =
  (open: (url: string) => Promise<void>, env = process.env) =>
  async (url: string): Promise<void> => {
    const record = env.TESSELYN_CAPTURE_EXTERNAL?.trim()
    if (record) {
      try {
        mkdirSync(dirname(record), { recursive: true })
        appendFileSync(record, `${url}\n`)
      } catch (error) {
        console.error('[stack] TESSELYN_CAPTURE_EXTERNAL write failed:', error)
      }
    }
    if (env.TESSELYN_SKIP_SYSTEM_BROWSER?.trim() !== '1') await open(url)
  }

export function httpsUrlOf(address: unknown, maxLength = Number.POSITIVE_INFINITY): URL | undefined {
  if (typeof address !== 'string' || address.length > maxLength || !URL.canParse(address)) return undefined
  const url = new URL(address)
  return url.protocol === 'https:' ? url : undefined
}

/** The address as it was given, when the browser may be sent there. */
export const safeHttpsExternalUrl = (address: unknown): string | undefined =>
  httpsUrlOf(address, MAX_EXTERNAL_URL_LENGTH) && String(address)

/** Opens a link that the page names. */
export async function openHttpsUrl(url: string, open: (url: string) => Promise<void>): Promise<ActionResult> {
  if (!safeHttpsExternalUrl(url)) return { ok: false, reason: 'Only https links can be opened.' }
  try {
    await open(url)
    return { ok: true, reason: null }
  } catch (error) {
    console.error('[stack] openExternalUrl failed:', error)
    return { ok: false, reason: 'Could not open the link.' }
  }
}
