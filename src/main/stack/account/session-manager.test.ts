import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { Reply } from '../../../../stand-ins/web/service.ts'
import { createChannels } from '../../channels.ts'
import { registerStackBridge } from '../channels.ts'
import { heldReply, startRemoteStack } from '../stack-fixture.ts'

afterEach(() => vi.useRealTimers())

const START_FAILED = 'Could not start signing in. Try again.'
const FINISH_FAILED = 'Signing in did not complete. Try again.'
const reset: Reply = { fault: 'resets' }

test.each<[string, Reply[], string]>([
  [
    'cannot be reached',
    [reset, reset, reset],
    'Could not reach Orvane to start signing in. Check your connection and try again.',
  ],
  ['refuses', [{ status: 400 }], START_FAILED],
  ['names a page without https', [{ body: { authorize_url: 'http://accounts.example/' } }], START_FAILED],
  ['names a program', [{ body: { authorize_url: 'file:///bin/sh' } }], START_FAILED],
])('no browser opens when the backend %s', async (_, replies, message) => {
  const { stack, backend, shell } = await startRemoteStack()
  backend.script('/auth/start', replies)
  expect(await stack.signIn()).toEqual({ ok: false, message })
  expect(stack.session.getState().status).toBe('signed-out')
  expect(shell.desktop.opened).toEqual([])
})

test.each<[string, Reply, string]>([
  ['resets', reset, 'Could not reach Orvane to finish signing in. Check your connection and try again.'],
  ['fails', { status: 500 }, FINISH_FAILED],
  ['sends half a session', { body: { session_token: 's', expires_at_ms: 1, user: { user_id: 'u' } } }, FINISH_FAILED],
])('when the exchange %s, the link is used up', async (_, reply, error) => {
  const { stack, backend, startSignIn, requestsTo } = await startRemoteStack()
  backend.script('/auth/exchange', [reply])
  const link = await startSignIn()
  await stack.session.handleDeepLink(link)
  expect(stack.session.getState()).toMatchObject({ status: 'signed-out', error })
  await stack.session.handleDeepLink(link)
  expect(stack.session.getState().error).toBe('There was no sign in waiting. Start again from the app.')
  expect(requestsTo('/auth/exchange')).toHaveLength(1)
})

test.each([
  ['tesselyn://auth?code=stolen&nonce=wrong', 'That sign in response did not match this app. Try again.'],
  ['tesselyn://auth?error=no_code&nonce=wrong', null],
  ['tesselyn://auth/other?code=1', null],
])('the forged link %s neither signs in nor cancels the real sign-in', async (forged, error) => {
  const { stack, startSignIn, requestsTo } = await startRemoteStack()
  const link = await startSignIn()
  expect(await stack.session.handleDeepLink(forged)).toBe(false)
  expect(stack.session.getState()).toMatchObject({ user: null, error })
  expect(requestsTo('/auth/exchange')).toEqual([])
  expect(await stack.session.handleDeepLink(link)).toBe(true)
})

test('a sign-in that failed in the browser is over', async () => {
  const { stack, startSignIn } = await startRemoteStack()
  const link = await startSignIn()
  await stack.session.handleDeepLink(link.replace(/code=[^&]+/, 'error=no_code'))
  expect(stack.session.getState().error).toBe('Roblox sign-in did not complete. Try again.')
  expect(await stack.session.handleDeepLink(link)).toBe(false)
})

test.each([
  [5000, 20_000, null],
  [120_000, 121_000, 'That sign in took too long. Try again.'],
  [3_600_000, 901_000, 'That sign in took too long. Try again.'],
])('a sign-in that the backend honours for %i ms, and that takes %i ms', async (offeredMs, takesMs, error) => {
  const { stack, backend, requestsTo } = await startRemoteStack()
  vi.useFakeTimers({ toFake: ['Date'] })
  backend.script('/auth/start', [
    { body: { authorize_url: 'https://a.example/', server_time_ms: 7, expires_at_ms: 7 + offeredMs } },
  ])
  await stack.signIn()
  vi.setSystemTime(Date.now() + takesMs)
  const { nonce } = Object(requestsTo('/auth/start')[0]?.body)
  await stack.session.handleDeepLink(`tesselyn://auth?code=c&nonce=${nonce}`)
  expect(stack.session.getState().error).toBe(error)
})

test.each<[string, Reply]>([
  ['succeeds', {}],
  ['is refused', { status: 401 }],
])("the old user's refresh that %s late leaves the new user's session alone", async (_, answer) => {
  const { stack, backend, signIn, arrived } = await startRemoteStack()
  await signIn()
  const { reply, release } = heldReply()
  backend.script('/auth/refresh', [{ ...answer, ...reply }])
  const refresh = stack.session.handleRejectedBearer()
  await arrived('/auth/refresh')
  backend.setUser({ user_id: 'next' })
  await signIn()
  release()
  await refresh
  expect(stack.session.getState()).toMatchObject({ status: 'signed-in', user: { user_id: 'next' } })
  expect(await stack.session.getToken()).toBe(backend.tokens.session.at(-1))
})

test.each(['cancelSignIn', 'signOut'] as const)('a session that arrives after %s is revoked', async (leave) => {
  const { stack, backend, startSignIn, arrived, requestsTo, dataFolder } = await startRemoteStack()
  const { reply, release } = heldReply()
  backend.script('/auth/exchange', [reply])
  const completing = stack.session.handleDeepLink(await startSignIn())
  await arrived('/auth/exchange')
  await stack[leave]()
  release()
  expect(await completing).toBe(false)
  expect(stack.session.getState()).toMatchObject({ status: 'signed-out', error: null })
  expect(existsSync(join(dataFolder, 'auth-session.enc'))).toBe(false)
  await arrived('/auth/logout')
  expect(requestsTo('/auth/logout')[0]?.body).toEqual({ refresh_token: backend.tokens.refresh[0] })
})

test.each(['cancelSignIn', 'signOut'] as const)(
  'after %s, a start that was under way opens no browser',
  async (leave) => {
    const { stack, backend, shell, arrived } = await startRemoteStack()
    const { reply, release } = heldReply()
    backend.script('/auth/start', [reply])
    const starting = stack.signIn()
    await arrived('/auth/start')
    await stack[leave]()
    release()
    expect(await starting).toEqual({ ok: false, message: null })
    expect(shell.desktop.opened).toEqual([])
    expect(stack.session.getState().status).toBe('signed-out')
  },
)

test('the stored session is encrypted, for its owner only, and holds the newest refresh token', async () => {
  const first = await startRemoteStack()
  await first.signIn()
  await first.stack.session.handleRejectedBearer()
  const file = join(first.dataFolder, 'auth-session.enc')
  expect(readFileSync(file, 'utf8')).not.toContain('refresh_')
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o777).toBe(0o600)

  const { stack } = await startRemoteStack({ home: first.home })
  await stack.session.handleRejectedBearer()
  expect(stack.session.getState()).toMatchObject({ status: 'signed-in', ephemeral: false })
})

test('while the keyring is locked, nobody is told to sign in who may be signed in', async () => {
  const first = await startRemoteStack()
  await first.signIn()
  const { reply, release } = heldReply()
  const { shell, stack, openLink } = await startRemoteStack({ home: first.home, unlocked: reply.until })
  registerStackBridge({ channels: createChannels(shell), app: shell.app, stack })
  const hear = vi.fn()
  const { stackBridge } = shell.desktop.openWindow().page.bridges
  const asked = stackBridge.getAuthState().then(hear)
  stackBridge.onAuthChanged(hear)
  await stackBridge.getInfo()
  openLink('tesselyn://auth?code=late&nonce=late')
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(hear).not.toHaveBeenCalled()
  release()
  await asked
  expect(hear).toHaveBeenCalledWith(expect.objectContaining({ status: 'signed-in' }))
})

test('a quit in the middle of a refresh stores the new refresh token: the old one works no more', async () => {
  const { stack, backend, shell, dataFolder, signIn, arrived } = await startRemoteStack()
  await signIn()
  const { reply, release } = heldReply()
  backend.script('/auth/refresh', [reply])
  void stack.session.handleRejectedBearer()
  await arrived('/auth/refresh')
  const quit = stack.dispose()
  setTimeout(release, 20)
  await quit
  const stored = JSON.parse(shell.secrets.decrypt(readFileSync(join(dataFolder, 'auth-session.enc'))))
  expect(stored.session.refresh_token).toBe(backend.tokens.refresh[1])
})

test.each([
  ['the system cannot encrypt', false],
  ['the file cannot be written', true],
])('when %s, the session lasts for this launch and no older one comes back', async (_, canEncrypt) => {
  const first = await startRemoteStack()
  await first.signIn()
  const file = join(first.dataFolder, 'auth-session.enc')
  if (canEncrypt) mkdirSync(`${file}.tmp`)

  const { stack, signIn } = await startRemoteStack({ home: first.home, canEncrypt })
  await signIn()
  expect(stack.session.getState()).toMatchObject({ status: 'signed-in', ephemeral: true })
  expect(existsSync(file)).toBe(false)
})

test('a damaged session file means signed out', async () => {
  const { stack } = await startRemoteStack({
    prepare: ({ dataFolder }) => writeFileSync(join(dataFolder, 'auth-session.enc'), 'sealed:7b'),
  })
  expect(stack.session.getState()).toEqual({ status: 'signed-out', user: null, ephemeral: false, error: null })
})
