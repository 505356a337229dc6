import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { errorMessage } from '../../shared/outcome.ts'
import { createQueue } from '../../shared/queue.ts'
import {
  FOREIGN_PLUGIN_INTERCEPTION_MESSAGE,
  failedResult,
  isAbsentToolThrow,
  isForeignPluginInterceptionMessage,
  normalize,
  type StudioResult,
} from './result.ts'

export interface StudioCallOptions {
  /** Milliseconds to wait for the reply; a minute by default. */
  timeout?: number
  /** Starts the wait anew whenever Studio reports progress. */
  resetTimeoutOnProgress?: boolean
  /** Holds even while Studio reports progress. */
  maxTotalTimeout?: number
}

export interface StudioConnectionOptions {
  command: string
  args?: string[]
  env?: NodeJS.ProcessEnv
  /** Lets the program's own messages through. */
  debug?: boolean
  /** Speaks to something else than a program of its own. */
  transport?: Transport
}

/** A picture of a large window travels as one message. */
const MAX_MESSAGE_BYTES = 128 * 1024 * 1024

/** However long a call itself may take: while Studio switches to its window, the calls to all others wait. */
const MAX_SWITCH_MS = 60_000

/** Starts Studio's MCP server program and turns every outcome of a call into one result. */
export function createStudioConnection({
  command,
  args = [],
  env = process.env,
  debug = false,
  transport,
}: StudioConnectionOptions) {
  const ended = new AbortController()
  const gone: AbortSignal = ended.signal
  const switchWindow = createQueue()
  let client: Client | undefined
  let switchedTo: string | undefined

  async function send(
    name: string,
    input: Record<string, unknown>,
    options?: StudioCallOptions,
  ): Promise<StudioResult> {
    if (!client) return failedResult('isError', 'StudioClient not connected')
    try {
      // Studio reports progress only to those who listen.
      const onprogress = options?.resetTimeoutOnProgress ? () => {} : undefined
      return normalize(await client.callTool({ name, arguments: input }, undefined, { ...options, onprogress }), name)
    } catch (cause) {
      const message = errorMessage(cause)
      if (isForeignPluginInterceptionMessage(message)) {
        return failedResult('foreign_plugin', FOREIGN_PLUGIN_INTERCEPTION_MESSAGE, cause)
      }
      return isAbsentToolThrow(cause)
        ? failedResult('absent', `tool not exposed calling ${name}: ${message}`, cause)
        : failedResult('transport', `transport error calling ${name}: ${message}`, cause)
    }
  }

  return {
    /** Aborted once the program has ended; it never comes back. */
    gone,
    /** Where the last call for one window has left Studio; nothing once a window was chosen for everybody. */
    switchedTo: () => switchedTo,

    async connect(): Promise<void> {
      client = new Client({ name: 'tesselyn-agent-core', version: '0.0.0' }, { capabilities: {} })
      client.onclose = () => ended.abort()
      await client.connect(
        transport ??
          new StdioClientTransport({
            command,
            args,
            env: env as Record<string, string>,
            stderr: debug ? 'inherit' : 'ignore',
            maxBufferSize: MAX_MESSAGE_BYTES,
          }),
      )
    },

    async enumerateTools(): Promise<{ name: string; description: string }[]> {
      const { tools } = (await client?.listTools()) ?? { tools: [] }
      return tools.map(({ name, description = '' }) => ({ name, description }))
    },

    /** One call; with a window id it reaches that window, however many places are open. */
    async call(
      name: string,
      input: Record<string, unknown>,
      options?: StudioCallOptions,
      windowId?: string,
    ): Promise<StudioResult> {
      if (name === 'set_active_studio') {
        return switchWindow(() => {
          switchedTo = undefined
          return send(name, input, options)
        })
      }
      if (!windowId) return send(name, input, options)
      // The next one may switch the window as soon as this call is on its way; nobody waits for its reply.
      const sent = await switchWindow(async () => {
        const timeout = Math.min(options?.timeout ?? MAX_SWITCH_MS, MAX_SWITCH_MS)
        const switched = await send('set_active_studio', { studio_id: windowId }, { timeout })
        // A Studio that cannot switch windows has only the one.
        const reached = switched.ok || switched.channel === 'absent'
        if (switched.ok) switchedTo = windowId
        return { reply: reached ? send(name, input, options) : switched }
      })
      return sent.reply
    },

    async close(): Promise<void> {
      const closing = client
      client = undefined
      await closing?.close().catch(() => {})
    },
  }
}

export type StudioConnection = ReturnType<typeof createStudioConnection>
