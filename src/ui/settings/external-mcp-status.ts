/*
 * Derives from one status both the mode that the settings menu shows and the line of text below
 * it. The text follows the effective mode unless an error or the lack of a client comes first.
 */
import { CLAUDE_CODE_URL } from '../../shared/build-settings.ts'
import type { ExternalMcpMode, ExternalMcpStatus } from '../../shared/outside-mcp.ts'
import { countOf } from '../../shared/text.ts'

/** The mode that the user chose, or else the one that the clients' own files amount to. */
export function effectiveExternalMode({ mode, clients }: ExternalMcpStatus): ExternalMcpMode {
  if (mode) return mode
  // One client set up for Orvane outweighs native entries: `orvane: true` with `nativeCount: 1`
  // gives 'orvane'.
  if (clients.some(({ orvane }) => orvane)) return 'orvane'
  return clients.some(({ nativeCount }) => nativeCount > 0) ? 'native' : 'off'
}

export const hasExternalClient = ({ clients }: ExternalMcpStatus): boolean => clients.some(({ detected }) => detected)

interface StatusLine {
  kind: 'error' | 'info' | 'ok'
  text: string
}

const info = (text: string): StatusLine => ({ kind: 'info', text })

export function externalMcpStatusLine(status: ExternalMcpStatus): StatusLine {
  // The order decides what is told: an error comes before everything else, so with 3 sessions
  // connected the line still reports the error and not the count.
  if (status.error) return { kind: 'error', text: `Could not update the settings files: ${status.error}` }
  if (!hasExternalClient(status)) {
    return info(`Claude Code and Codex were not found on this Mac. Get Claude Code at ${CLAUDE_CODE_URL}.`)
  }
  switch (effectiveExternalMode(status)) {
    case 'orvane':
      return status.connections > 0
        ? { kind: 'ok', text: `Connected: ${countOf(status.connections, 'session')}` }
        : info('Not connected yet. Restart Claude Code (or run /mcp and reconnect orvane) so it picks up Orvane.')
    case 'native':
      return info("Using Roblox's built-in Studio MCP. Restart Claude Code or Codex after a change.")
    case 'off':
      return info('No Roblox tools in Claude Code or Codex. Restart them after a change.')
  }
}
