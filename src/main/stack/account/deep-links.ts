import type { Unsubscribe } from '../../../platform/shell.ts'

/** Links of the application's own scheme, through which the browser hands sign-in and account results back. */
export const DEEP_LINK_SCHEME = 'tesselyn'

const MAX_URL_LENGTH = 2048
const MAX_PARAM_LENGTH = 256
const MAX_BUFFERED_LINKS = 8

const isPrintable = (text: string) => /^[\x21-\x7e]+$/.test(text)

/** The link's parameters, when it has exactly the shape of this host's links. */
function paramsOf(url: unknown, host: 'auth' | 'roblox'): URLSearchParams | undefined {
  const shape = new RegExp(`^${DEEP_LINK_SCHEME}://${host}/?(\\?[^#]+)$`, 'i')
  if (typeof url !== 'string' || url.length > MAX_URL_LENGTH || !isPrintable(url)) return undefined
  const query = shape.exec(url)?.[1]
  return query === undefined ? undefined : new URLSearchParams(query)
}

/** Why a code or nonce is not usable, without its value; "ok" when it is. */
function verdictOn(values: string[]): string {
  const [value] = values
  if (value === undefined) return 'missing'
  if (values.length > 1) return `repeated(${values.length})`
  if (value === '') return 'empty'
  if (value.length > MAX_PARAM_LENGTH) return `too-long(${value.length})`
  return /^[\w.~=-]+$/.test(value) ? 'ok' : `bad-chars(len=${value.length})`
}

const tokenOf = (params: URLSearchParams | undefined, name: string): string | undefined => {
  const values = params?.getAll(name) ?? []
  return verdictOn(values) === 'ok' ? values[0] : undefined
}

const onlyValueOf = (params: URLSearchParams | undefined, name: string): string | undefined => {
  const values = params?.getAll(name) ?? []
  return values.length === 1 ? values[0] : undefined
}

export function parseAuthCallback(url: unknown): { code: string; nonce: string } | undefined {
  const params = paramsOf(url, 'auth')
  const [code, nonce] = [tokenOf(params, 'code'), tokenOf(params, 'nonce')]
  return code && nonce ? { code, nonce } : undefined
}

export function parseAuthCallbackError(url: unknown): { error: string; nonce: string } | undefined {
  const params = paramsOf(url, 'auth')
  const [error, nonce] = [onlyValueOf(params, 'error'), tokenOf(params, 'nonce')]
  return error && /^[a-z0-9_]{1,64}$/.test(error) && nonce ? { error, nonce } : undefined
}

export function parseRobloxCallback(url: unknown): { status: 'linked' | 'cancel' } | undefined {
  const status = onlyValueOf(paramsOf(url, 'roblox'), 'status')
  return status === 'linked' || status === 'cancel' ? { status } : undefined
}

/** For the log: why a link is no sign-in callback. Never holds a value of the link. */
export function describeAuthCallbackRejection(url: unknown): string {
  if (typeof url !== 'string') return 'not-a-string'
  if (url === '') return 'empty'
  if (url.length > MAX_URL_LENGTH) return `too-long:${url.length}`
  if (!isPrintable(url)) return 'non-printable-ascii'
  const params = paramsOf(url, 'auth')
  if (!params) return 'shape-mismatch'
  return `params[code=${verdictOn(params.getAll('code'))},nonce=${verdictOn(params.getAll('nonce'))}]`
}

/** The one link on a command line. With two of them nobody can tell which was meant. */
export function deepLinkFromArgv(argv: readonly string[]): string | undefined {
  const links = argv
    .map((argument) => argument.trim().replace(/^"(.*)"$/s, '$1'))
    .filter((text) => text.length <= MAX_URL_LENGTH && text.toLowerCase().startsWith(`${DEEP_LINK_SCHEME}://`))
  return links.length === 1 ? links[0] : undefined
}

/** Passes links to the listener, and keeps the first ones until there is one. */
export function createDeepLinks() {
  let listeners: { take(url: string): void }[] = []
  let waiting: string[] = []

  const hand = (listener: { take(url: string): void }, url: string) => {
    try {
      listener.take(url)
    } catch (error) {
      console.error('[auth] deep link listener threw:', error)
    }
  }

  const deliverDeepLink = (url: string): void => {
    if (!url) return
    const isLive = listeners.length > 0
    console.info(`[auth] deep link received (${isLive ? 'live' : 'buffered, no subscriber yet'})`)
    if (!isLive && waiting.length < MAX_BUFFERED_LINKS) waiting.push(url)
    for (const listener of listeners) hand(listener, url)
  }

  return {
    deliverDeepLink,
    /** Whether the command line held a link. */
    deliverArgvDeepLink(argv: readonly string[]): boolean {
      const url = deepLinkFromArgv(argv)
      if (url) deliverDeepLink(url)
      return url !== undefined
    },
    onDeepLink(take: (url: string) => void): Unsubscribe {
      const listener = { take }
      listeners = [...listeners, listener]
      const early = waiting
      waiting = []
      for (const url of early) hand(listener, url)
      return () => {
        listeners = listeners.filter((other) => other !== listener)
      }
    },
  }
}

export type DeepLinks = ReturnType<typeof createDeepLinks>
