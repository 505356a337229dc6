import { beforeEach, expect, test, vi } from 'vitest'
import type { Reply } from '../../../stand-ins/web/service.ts'
import { fieldsOf } from '../../shared/outside-data.ts'
import type { AgentCore } from '../agent/core.ts'
import { createChannels } from '../channels.ts'
import { createChatArea } from '../chats/chat-area.ts'
import { createProviderKey } from '../stack/account/provider-key.ts'
import { registerStackBridge } from '../stack/channels.ts'
import { createFirstUse } from '../stack/first-use.ts'
import { heldReply, startRemoteStack } from '../stack/stack-fixture.ts'
import { createUsageStore } from '../stores/usage-store.ts'
import { createAgentBridge } from './agent-bridge.ts'

let office: Awaited<ReturnType<typeof openOffice>>

/** A user who is signed in at the stand-in backend, and an agent whose runs go on until they are ended. */
async function openOffice() {
  const remote = await startRemoteStack()
  const { shell, stack, dataFolder, requestsTo } = remote
  await remote.signIn()
  const endings = new Set<() => void>()
  const endRuns = () => {
    for (const end of endings) end()
    return endings.size > 0
  }
  const agent = {
    isConnected: () => true,
    link: { refresh: async () => {} },
    state: { onReviewEvent() {}, stop: endRuns, runs: new Map() },
    runs: { run: () => new Promise<null>((end) => endings.add(() => end(null))) },
  }
  const usage = createUsageStore({ dataFolder })
  const agents = createAgentBridge({
    shell,
    settings: new Map(),
    providerKey: createProviderKey(shell),
    chats: createChatArea({ dataFolder, usage }),
    usage,
    firstUse: createFirstUse(dataFolder),
    loadAgent: async () => ({ createAgentCore: () => agent as unknown as AgentCore }),
  })
  const channels = createChannels(shell)
  channels.answer(agents.handlers)
  registerStackBridge({ channels, app: shell.app, stack })
  return {
    ...remote,
    agents,
    endRuns,
    page: shell.desktop.openWindow().page.bridges,
    /** For each run that the backend was asked for: the session tokens with which its end was reported. */
    accounts: () =>
      [...new Set(requestsTo('/runs/start').map(({ body }) => fieldsOf(body).run_id))].map((id) =>
        requestsTo(`/runs/${id}/finish`).map(({ headers }) => headers.authorization?.replace('Bearer ', '')),
      ),
  }
}

beforeEach(async () => {
  office = await openOffice()
})

const start = () => office.page.tesselyn.run('Build a shop', 'm', 'agent')
const isFinishedOnce = () =>
  vi.waitFor(() => expect(office.accounts()).toEqual([[office.backend.tokens.session.at(-1)]]))

test.each([
  ['is stopped', () => office.page.tesselyn.stop()],
  ['ends with the sign-out', () => office.page.stackBridge.signOut()],
])('a run that %s before the backend has answered its start is closed there', async (_, end) => {
  const { reply, release } = heldReply()
  office.backend.script('/runs/start', [reply])
  // The start may still be on its way when the end arrives.
  office.backend.script('/runs/*/finish', [{ status: 404 }])
  const starting = start()
  await office.arrived('/runs/start')
  await end()
  await starting
  const [token] = office.backend.tokens.session
  await vi.waitFor(() => expect(office.accounts()).toEqual([[token, token]]))
  release()
})

test.each<[string, Reply[], number]>([
  ['is refused', [{ status: 403 }], 0],
  ['is refused after its first answer was lost', [{ fault: 'resets' }, { status: 403 }], 1],
])(
  'the end of a run whose start %s is reported only when the backend may have opened it',
  async (_, replies, finishes) => {
    office.backend.script('/runs/start', replies)
    office.backend.script('/runs/*/finish', [{ body: {} }])
    await expect(start()).rejects.toThrow()
    await office.stack.dispose()
    expect(office.accounts()).toMatchObject([{ length: finishes }])
  },
)

test('signing out ends the runs while the backend still knows the user', async () => {
  await start()
  await office.page.stackBridge.signOut()
  expect(office.agents.hasActiveRuns()).toBe(false)
  await isFinishedOnce()
  const paths = office.backend.requests.map(({ path }) => path.split('/').at(-1))
  expect(paths.indexOf('finish')).toBeLessThan(paths.indexOf('logout'))
})

test('a session that the backend ends takes the runs with it', async () => {
  await start()
  office.backend.expireSessions()
  office.backend.revokeRefreshTokens()
  await office.stack.getAccount({ force: true })
  await vi.waitFor(() => expect(office.agents.hasActiveRuns()).toBe(false))
})

test('a session token that is refused early is renewed for the start and for the end of a run', async () => {
  office.backend.expireSessions()
  await start()
  expect(office.requestsTo('/runs/start')).toHaveLength(2)
  office.backend.expireSessions()
  const [, refused] = office.backend.tokens.session
  office.endRuns()
  await vi.waitFor(() => expect(office.accounts()).toEqual([[refused, office.backend.tokens.session[2]]]))
})
