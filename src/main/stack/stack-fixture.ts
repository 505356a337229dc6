import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { startAnalytics } from '../../../stand-ins/backend/analytics.ts'
import { ACCOUNTS_URL, type StandInBackend, startBackend } from '../../../stand-ins/backend/backend.ts'
import { DOWNLOAD_PAGE_URL } from '../../../stand-ins/backend/releases.ts'
import { PUBLIC_KEYS } from '../../../stand-ins/backend/signing.ts'
import { createMemoryShell, type MemoryShellOptions } from '../../platform/memory/shell.ts'
import { createDeepLinks } from './account/deep-links.ts'
import { createStack } from './stack.ts'
import type { StackEnv } from './stack-env.ts'

export const SHIPPED_PAGE_ID = 'r-0123456789ab'

/** A reply that the stand-in holds back until the test releases it. */
export function heldReply() {
  let release = () => {}
  const until = new Promise<void>((resolve) => {
    release = resolve
  })
  return { reply: { until }, release }
}

export interface RemoteStackOptions extends MemoryShellOptions {
  env?: StackEnv
  hasLocalProviderKey?: boolean
  /** Runs before the stack starts. */
  prepare?(outside: { backend: StandInBackend; dataFolder: string }): void
}

/** The whole stack on a desktop in memory, with the stand-in backend, once its first configuration refresh has ended. */
export async function startRemoteStack({
  env,
  hasLocalProviderKey = false,
  prepare,
  ...desktop
}: RemoteStackOptions = {}) {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const [backend, analytics] = await Promise.all([startBackend(), startAnalytics()])
  const shell = createMemoryShell(desktop)
  const { appPath } = shell.app
  const dataFolder = shell.app.folder('userData')
  mkdirSync(join(appPath, 'dist/page'), { recursive: true })
  writeFileSync(join(appPath, 'dist/page/bundle.json'), JSON.stringify({ id: SHIPPED_PAGE_ID }))
  const orvane = {
    apiBaseUrl: backend.url,
    accountsUrl: ACCOUNTS_URL,
    posthogHost: analytics.url,
    downloadPageUrl: DOWNLOAD_PAGE_URL,
    updateFeedUrl: `${backend.url}/releases`,
  }
  writeFileSync(join(appPath, 'package.json'), JSON.stringify({ orvane: { ...orvane, updatePublicKeys: PUBLIC_KEYS } }))
  prepare?.({ backend, dataFolder })

  const deepLinks = createDeepLinks()
  const stack = createStack({
    shell,
    deepLinks,
    openExternal: (url) => shell.openExternal(url),
    env: env ?? {},
    hasLocalProviderKey: async () => hasLocalProviderKey,
    requestReload() {},
  })
  onTestFinished(async () => {
    await stack.dispose()
    backend.stop()
    analytics.stop()
  })
  await new Promise((booted) => setImmediate(booted))
  if (stack.mode === 'remote') await stack.config.refresh()

  const requestsTo = (path: string) => backend.requests.filter((request) => request.path === path)
  /** Starts a sign-in, and returns the link with which the browser would come back. */
  async function startSignIn() {
    await stack.signIn()
    return backend.authorize(shell.desktop.opened.at(-1) ?? '')
  }

  return {
    stack,
    shell,
    backend,
    analytics,
    dataFolder,
    /** Gives a later stack the same data. */
    home: join(appPath, '..'),
    openLink: deepLinks.deliverDeepLink,
    requestsTo,
    /** Settles when the backend has had so many requests for this path. */
    arrived: (path: string, count = 1) =>
      vi.waitUntil(() => requestsTo(path).length >= count, { timeout: 30_000, interval: 5 }),
    startSignIn,
    /** Also waits for the refreshes that follow a sign-in. */
    async signIn() {
      await stack.session.handleDeepLink(await startSignIn())
      await Promise.all([stack.getAccount(), stack.config.refresh()])
    },
  }
}
