import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryShell } from '../../platform/memory/shell.ts'
import type { AgentCore } from '../agent/core.ts'
import { createFirstUse } from '../app/first-use.ts'
import { createMainWindow } from '../app/main-window.ts'
import { guardQuit } from '../app/quit.ts'
import { createChannels } from '../channels.ts'
import { createChatArea } from '../chats/chat-area.ts'
import { createProviderKey } from '../stack/provider-key.ts'
import type { Stack } from '../stack/stack.ts'
import { createUsageStore } from '../stores/usage-store.ts'
import { createAgentArea } from './agent-area.ts'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

const never = () => new Promise<never>(() => {})

/** Everything outside the application has stopped answering. */
const deafAgent = {
  isConnected: () => true,
  state: { onEvent() {}, stop: () => true, runs: new Map() },
  runs: { run: never },
  closeStudio: never,
  flush: async () => {},
} as unknown as AgentCore

const deafBackend = {
  config: { getPrompts: () => ({}), getModelCatalog: () => [], getFlags: () => ({}), onChanged: () => () => {} },
  runs: {
    start: async () => ({ ok: true, runId: 'b1', provider: 'gateway', baseUrl: 'http://gate', authToken: 'k' }),
    createToolLog: () => ({ rows: () => [] }),
    finish: never,
  },
} as unknown as Stack

test('with the network gone and a run open, the application ends within seconds and keeps the chats', async () => {
  const shell = createMemoryShell()
  const dataFolder = shell.app.folder('userData')
  const usage = createUsageStore({ dataFolder })
  const chats = createChatArea({ dataFolder, usage })
  const firstUse = createFirstUse(dataFolder)
  const agents = createAgentArea({
    shell,
    settings: new Map(),
    providerKey: createProviderKey(shell),
    chats,
    usage,
    firstUse,
    stack: () => deafBackend,
    loadAgent: async () => ({ createAgentCore: () => deafAgent }),
  })
  const channels = createChannels(shell)
  channels.answer(agents.handlers)
  channels.answer(chats.handlers)
  const mainWindow = createMainWindow({ shell, firstUse, stopRuns: () => {} })
  guardQuit({ shell, mainWindow, hasActiveRuns: () => false, steps: [...agents.teardown, ...chats.teardown] })

  const { tesselyn } = shell.desktop.openWindow().page.bridges
  const chat = await tesselyn.createChat({ projectId: 'unconnected', projectName: 'Unsorted' })
  await tesselyn.run('Build a shop', 'm', 'agent', undefined, chat.id)
  await tesselyn.appendChatMessage({ chatId: chat.id, role: 'user', text: 'Build a shop' })
  shell.app.quit()
  await vi.advanceTimersByTimeAsync(10_000)
  await vi.waitFor(() => expect(shell.desktop.exitCode).toBe(0))

  const kept = await createChatArea({ dataFolder, usage }).handlers['chat:get']({ chatId: chat.id }, {} as never)
  expect(kept?.messages[0]).toMatchObject({ role: 'user', text: 'Build a shop' })
})
