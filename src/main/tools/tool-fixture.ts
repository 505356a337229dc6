import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { type CallToolResult, CallToolResultSchema } from '@modelcontextprotocol/sdk/types.js'
import type { PlaceOptions } from '../../../stand-ins/studio/place.ts'
import { ConsoleAccumulator } from '../capture/console-accumulator.ts'
import type { StudioLink } from '../studio/client.ts'
import { applyProposedEdit } from '../studio/script-edits.ts'
import { openTestPlace } from '../studio/studio-fixture.ts'
import { buildStudioToolServer, type StudioToolServerOptions } from './server.ts'
import type { ToolServerContext } from './tool-context.ts'

/** For tests: a run that lets every edit through and has nobody to show anything to. */
export const toolContext = (studio: StudioLink, own: Partial<ToolServerContext> = {}): ToolServerContext => ({
  runId: 'run-1',
  signal: new AbortController().signal,
  provider: { baseUrl: '', authToken: '' },
  model: '',
  edits: { applyProposal: (proposal) => applyProposedEdit(studio, proposal), onApplied() {} },
  memory: {
    read: async () => undefined,
    names: async () => [],
    write: async () => ({ ok: false, error: 'no memory' }),
    remove: async () => false,
  },
  console: new ConsoleAccumulator(),
  registerActiveSkill: () => ({ first: true }),
  onFindings() {},
  ...own,
})

type ToolOptions = Partial<Omit<StudioToolServerOptions, 'context'>> & { context?: Partial<ToolServerContext> }

/** The tool server as the agent runtime sees it. */
export async function connectTools(studio: StudioLink, { context, ...options }: ToolOptions = {}) {
  const server = buildStudioToolServer({ studio, context: toolContext(studio, context), ...options })
  const [near, far] = InMemoryTransport.createLinkedPair()
  await server.connect(far)
  const client = new Client({ name: 'runtime', version: '0' })
  await client.connect(near)

  const call = async (name: string, input: Record<string, unknown> = {}): Promise<CallToolResult> =>
    CallToolResultSchema.parse(
      await client.callTool({ name, arguments: input, _meta: { 'claudecode/toolUseId': `use-${name}` } }),
    )
  return {
    call,
    /** The answer's text. */
    async ask(name: string, input?: Record<string, unknown>): Promise<string> {
      const { content } = await call(name, input)
      return content.map((block) => (block.type === 'text' ? block.text : `<${block.type}>`)).join('\n')
    },
    list: async () => (await client.listTools()).tools,
  }
}

/** The tools on a Studio that holds one place. */
export async function openStudioTools(options: PlaceOptions, toolOptions: ToolOptions = {}) {
  const place = await openTestPlace(options)
  const context = { windowId: place.studioId, ...toolOptions.context }
  return { ...place, ...(await connectTools(place.client, { ...toolOptions, context })) }
}
