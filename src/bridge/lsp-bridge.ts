import type { LspMessage } from '../shared/channels.ts'
import type { Wire } from './wire.ts'

/** The pipe to the Luau language server. */
export const createLspBridge = ({ call, send, on }: Wire) => ({
  start: () => call('lsp:start'),
  send: (message: LspMessage) => send('lsp:toServer', message),
  onMessage: (tell: (message: LspMessage) => void) => on('lsp:fromServer', tell),
  /** The server was started anew and must be initialised again. */
  onRestarted: (tell: () => void) => on('lsp:restarted', () => tell()),
})

export type LspBridge = ReturnType<typeof createLspBridge>
