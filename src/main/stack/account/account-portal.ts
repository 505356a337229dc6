/*
 * Carries out two account actions through the backend: having the linked accounts read again,
 * which yields the user's record, and obtaining a portal address, which is then opened in the
 * browser. Both return the local mode message before any request when there is no backend to ask,
 * and both post without retries. A failing answer becomes a result with a message for the user.
 * The portal address has to pass safeHttpsExternalUrl before openExternal receives it.
 */
import { fieldsOf, isRecord } from '../../../shared/outside-data.ts'
import type { AccountActionResult, MeRecord } from '../../../shared/stack.ts'
import { type BackendClient, LOCAL_MODE_MESSAGE, withoutTrailingSlashes } from '../backend.ts'
import { BROWSER_FAILED, safeHttpsExternalUrl } from '../open-external.ts'

export const IDENTITY_SYNC_FAILED = 'Could not refresh your linked accounts. Try again.'
const PORTAL_FAILED = 'Could not open account. Try again.'
const PORTAL_OFFLINE = 'Could not reach Orvane to open account. Check your connection and try again.'

export interface PortalOptions {
  local: boolean
  backend: BackendClient
  openExternal(url: string): Promise<void>
  accountsUrl: string
}

export type IdentitySyncResult = AccountActionResult & { me: MeRecord | null }

const failure = (message: string) => ({ ok: false as const, message })

/** Has the backend read the user's linked accounts again. */
export async function requestIdentitySync({
  local,
  backend,
}: Pick<PortalOptions, 'local' | 'backend'>): Promise<IdentitySyncResult> {
  const failed = (message: string) => ({ ...failure(message), me: null })
  if (local) return failed(LOCAL_MODE_MESSAGE)
  const answer = await backend.post('/me/identity-sync', {}, { retries: 0 })
  if (answer.ok === false) {
    return failed(
      answer.offline ? 'Could not reach Orvane. Check your connection and try again.' : answer.error.message,
    )
  }
  // An answer can be ok and still hold no record, so the data is checked before the cast. The
  // fields inside it are not checked here.
  if (answer.ok !== true || !isRecord(answer.data)) return failed(IDENTITY_SYNC_FAILED)
  return { ok: true, me: answer.data as MeRecord, message: null }
}

function withAccountProfileRedirect(portalUrl: string, accountsUrl: string): string | undefined {
  const site = safeHttpsExternalUrl(withoutTrailingSlashes(accountsUrl))
  if (!site) return undefined
  const url = new URL(portalUrl)
  // Overwrites a redirect_url the address already carries and keeps its other parameters:
  // t=1&redirect_url=evil keeps t=1 and gets the account site's /user page.
  url.searchParams.set('redirect_url', `${site}/user`)
  // The finished address is checked as well, because the added parameter makes it longer.
  return safeHttpsExternalUrl(url.href)
}

async function mintAccountPortalUrl({ local, backend, accountsUrl }: PortalOptions, mode?: 'roblox') {
  if (local) return failure(LOCAL_MODE_MESSAGE)
  const answer = await backend.post('/account/portal', mode ? { mode } : {}, { retries: 0 })
  if (answer.ok === false) return failure(answer.offline ? PORTAL_OFFLINE : answer.error.message)
  const minted = answer.ok === true ? safeHttpsExternalUrl(fieldsOf(answer.data).portal_url) : undefined
  // With a mode, or with an empty accountsUrl, the minted address is used as it came. An
  // accountsUrl that fails its check gives undefined, so the portal does not open without its
  // redirect.
  const url = minted && accountsUrl && !mode ? withAccountProfileRedirect(minted, accountsUrl) : minted
  return url ? { ok: true as const, url } : failure(PORTAL_FAILED)
}

/** Opens the account site in the browser: the profile, or the page that links a Roblox account. */
export async function requestAccountPortal(options: PortalOptions, mode?: 'roblox'): Promise<AccountActionResult> {
  const minted = await mintAccountPortalUrl(options, mode)
  if (!minted.ok) return minted
  try {
    await options.openExternal(minted.url)
    return { ok: true, message: null }
  } catch {
    return failure(BROWSER_FAILED)
  }
}
