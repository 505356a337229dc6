import { type ChildProcessWithoutNullStreams, spawn as spawnProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import type { Message, MessageWriter } from 'vscode-jsonrpc/node'
import type { WebPage } from '../../platform/shell.ts'
import type { LspMessage } from '../../shared/channels.ts'
import { type Handlers, safeSend } from '../channels.ts'
import { luauLspFiles } from './resources.ts'
import { createRestartPolicy } from './restart-policy.ts'

export interface LspRelayOptions {
  /** Holds the server's program and what it knows of Roblox. */
  folder: string
  spawn?: (program: string, args: string[], options: { windowsHide: boolean }) => ChildProcessWithoutNullStreams
}

/** Runs one Luau language server and passes messages between it and the page that asked for it last. */
export function createLspRelay({ folder, spawn = spawnProcess }: LspRelayOptions) {
  const restartPolicy = createRestartPolicy()
  // Loaded with the first editor: most launches never need it.
  const loadProtocol = () => import('vscode-jsonrpc/node')
  let protocol: Awaited<ReturnType<typeof loadProtocol>> | undefined
  let server: { process: ChildProcessWithoutNullStreams; writer: MessageWriter } | undefined
  let lspTarget: WebPage | undefined
  let restartTimer: NodeJS.Timeout | undefined
  let startedAt = 0

  function ensureServer(): void {
    if (server || !protocol) return
    // An attempt that fails at once counts as a short life, or a missing program would be tried for ever.
    startedAt = Date.now()
    const { binPath: program, definitionsPath, documentationPath } = luauLspFiles(folder)
    if (!existsSync(program)) {
      throw new Error(`${program} is missing. Fetch the luau-lsp language server into the resources folder.`)
    }
    const child = spawn(
      program,
      ['lsp', `--definitions:@roblox=${definitionsPath}`, `--docs=${documentationPath}`, '--no-flags-enabled'],
      { windowsHide: true },
    )
    trace('[luau-lsp] spawned', program)

    const ended = (how: unknown) => {
      if (server?.process !== child) return
      console.warn('[luau-lsp] server exited', how)
      server = undefined
      scheduleRestart()
    }
    child.on('exit', (code) => ended(`(code ${code})`))
    child.on('error', ended)
    child.stderr.on('data', (text) => console.warn('[luau-lsp]', String(text).trimEnd()))
    new protocol.StreamMessageReader(child.stdout).listen((message) => {
      trace('[lsp<-server]', traceMsg(message))
      safeSend(lspTarget, 'lsp:fromServer', message as Message & LspMessage)
    })
    server = { process: child, writer: new protocol.StreamMessageWriter(child.stdin) }
  }

  function scheduleRestart(): void {
    if (!lspTarget || restartTimer) return
    const restart = restartPolicy.onExit(startedAt, Date.now())
    if (restart.action === 'give-up') {
      console.error('[luau-lsp] crashed repeatedly; not restarting until the editor asks again')
      return
    }
    restartTimer = setTimeout(() => {
      restartTimer = undefined
      if (server) return
      try {
        ensureServer()
        safeSend(lspTarget, 'lsp:restarted')
      } catch (error) {
        console.error('[luau-lsp] restart failed:', error)
        scheduleRestart()
      }
    }, restart.delayMs)
  }

  const handlers: Handlers<'lsp'> = {
    'lsp:start': async (_, from) => {
      lspTarget = from
      protocol ??= await loadProtocol()
      if (!lspTarget) throw new Error('Orvane is closing.')
      if (!server && !restartTimer) restartPolicy.reset()
      ensureServer()
      return { ok: true }
    },
  }

  return {
    handlers,
    toServer(message: LspMessage): void {
      trace('[lsp->server]', traceMsg(message))
      // A server that is gone gets no messages; the page starts anew with the next one.
      server?.writer.write(message as LspMessage & Message).catch(() => {})
    },
    stopLspServer(): void {
      clearTimeout(restartTimer)
      const child = server?.process
      server = lspTarget = restartTimer = undefined
      child?.kill()
    },
  }
}

const trace = (...line: string[]) => {
  if (process.env.TESSELYN_DEBUG) console.info(...line)
}

/** A message in a few words, without its content. */
export function traceMsg(message: object): string {
  const { id, method, error } = message as { id?: unknown; method?: unknown; error?: unknown }
  if (method) return id === undefined ? `notif ${method}` : `req ${method} (#${id})`
  return `${error ? 'error' : 'result'} resp (#${id})`
}
