/*
 * Exercises the account record, the identity sync and the account portal, mostly through a whole
 * stack that talks to a scripted backend. Replies are scripted after signing in, because signing
 * in already fetches /me once and would otherwise use them up. The last test calls
 * requestAccountPortal directly to leave the account site empty.
 */
import { expect, test, vi } from 'vitest'
import type { Reply } from '../../../../stand-ins/web/service.ts'
import { answered, scriptedBackend } from '../backend-fixture.ts'
import { heldReply, startRemoteStack } from '../stack-fixture.ts'
import { requestAccountPortal } from './account-portal.ts'

const reset: Reply = { fault: 'resets' }

async function signedIn(...options: Parameters<typeof startRemoteStack>) {
  const started = await startRemoteStack(...options)
  await started.signIn()
  return started
}

test('the views of the page share one request a minute', async () => {
  const { stack, requestsTo } = await signedIn()
  // Signing in has just fetched the record, so this is answered from memory without a request.
  // fresh is true only for a record fetched by the call itself.
  expect(await stack.getAccount()).toMatchObject({ fresh: false, stale: true, message: null })
  expect(requestsTo('/me')).toHaveLength(1)
  // force skips the age check, but two calls at the same time share one request, so the count goes
  // from 1 to 2 and not to 3.
  const answers = await Promise.all([stack.getAccount({ force: true }), stack.getAccount({ force: true })])
  expect(answers).toMatchObject([{ fresh: true, stale: false }, { fresh: true }])
  expect(requestsTo('/me')).toHaveLength(2)
})

// The first case queues three resets and the third two 401 replies, so that a repeated attempt
// fails as well.
test.each<[string, Reply[], object]>([
  [
    'is down',
    [reset, reset, reset],
    { offline: true, message: 'Could not reach Orvane. Showing the last known account details.' },
  ],
  [
    'refuses',
    [{ status: 403, body: { code: 'forbidden', message: 'Suspended.' } }],
    { offline: false, message: 'Suspended.' },
  ],
  [
    'refuses a fresh token too',
    [{ status: 401 }, { status: 401 }],
    { authRequired: true, message: 'Your session expired. Sign in again.' },
  ],
  ['sends no record', [{ body: [1] }], { offline: false, message: null }],
])('when the backend %s, the last known account is shown', async (_, replies, details) => {
  const { stack, backend } = await signedIn()
  backend.script('/me', replies)
  // Common to the cases: the record from signing in survives the failure and is marked stale.
  const known = { signedIn: true, fresh: false, stale: true, me: { user: { user_id: 'user-1' } } }
  expect(await stack.getAccount({ force: true })).toMatchObject({ ...known, ...details })
})

test.each([
  ['/me', true],
  ['/me', false],
  ['/me/identity-sync', true],
])(
  "a late answer of %s never shows one user's account to the next (signed out between: %s)",
  async (path, signsOut) => {
    const { stack, backend, signIn, arrived, requestsTo } = await signedIn()
    const { reply, release } = heldReply()
    backend.script(path, [reply])
    // Signing in may have asked for this path already, so the test waits for one request more than
    // there were. The user changes only once the late request has reached the backend.
    const count = requestsTo(path).length + 1
    const late = path === '/me' ? stack.getAccount({ force: true }) : stack.syncIdentity()
    await arrived(path, count)
    if (signsOut) await stack.signOut()
    backend.setUser({ user_id: 'next' })
    await signIn()
    // Taken after the next user signed in and before the held answer is released. A late answer
    // that replaced the salt would change this hash.
    const hash = stack.projectHash('place:1')
    release()

    expect(JSON.stringify(await late)).not.toContain('user-1')
    expect((await stack.getAccount({ refresh: false })).me?.user.user_id).toBe('next')
    expect(stack.projectHash('place:1')).toBe(hash)
    await stack.signOut()
    expect(stack.projectHash('place:1')).toBeNull()
  },
)

test('the link that ends the linking of a Roblox account brings that account into the session', async () => {
  const { stack, backend, signIn, openLink, requestsTo } = await startRemoteStack()
  backend.setUser({ roblox_user_id: null })
  await signIn()
  // The backend changes the user after the sign-in, so the session still holds null until a sync
  // brings 77.
  backend.setUser({ roblox_user_id: '77' })
  // The cancelled link goes first. The single sync request counted at the end shows that only the
  // linked one causes a sync.
  openLink('tesselyn://roblox?status=cancel')
  openLink('tesselyn://roblox?status=linked')
  await vi.waitFor(() => expect(stack.session.getState().user?.roblox_user_id).toBe('77'))
  expect(requestsTo('/me/identity-sync')).toHaveLength(1)
})

// The profile replaces a redirect_url it was given, while the Roblox address stays as it came,
// down to its capital P. The last address has 2,038 characters and would reach 2,093 with the
// redirect, and it is not opened.
test.each<['roblox' | undefined, string, string | undefined]>([
  [
    undefined,
    'https://p.example/?t=1&redirect_url=evil',
    'https://p.example/?t=1&redirect_url=https%3A%2F%2Faccounts.orvane.test%2Fuser',
  ],
  ['roblox', 'https://P.example?t=1', 'https://P.example?t=1'],
  ['roblox', 'http://p.example/', undefined],
  [undefined, `https://p.example/${'x'.repeat(2020)}`, undefined],
])('the account portal, case %#', async (mode, portal_url, opened) => {
  const { stack, backend, shell } = await signedIn()
  backend.script('/account/portal', [{ body: { portal_url } }])
  const result = await stack.startAccountPortal(mode && { mode })
  expect(result).toEqual(
    opened ? { ok: true, message: null } : { ok: false, message: 'Could not open account. Try again.' },
  )
  // Index 0 is the page that signing in opened. When the portal fails, nothing stands at index 1,
  // which equals the undefined of the table.
  expect(shell.desktop.opened[1]).toBe(opened)
})

test('in a build without an account site the portal opens as the backend names it', async () => {
  const { backend } = scriptedBackend(() => answered({ portal_url: 'https://p.example/?t=1' }))
  const openExternal = vi.fn(async () => {})
  await requestAccountPortal({ local: false, backend, openExternal, accountsUrl: '' })
  expect(openExternal).toHaveBeenCalledWith('https://p.example/?t=1')
})
