/*
 * Lets the user choose which Roblox tools Claude Code and Codex get, and shows how that connection
 * stands. On macOS the status is polled through the bridge and handed to a card that keeps no
 * state of its own; elsewhere a fixed row says that the tools can't be used yet. A choice goes
 * from the card's menu to `choose` and over the bridge, and the status that comes back is shown
 * without waiting for the next poll.
 */
import { useState } from 'react'
import type { ExternalMcpMode, ExternalMcpStatus } from '../../shared/outside-mcp.ts'
import { agentFn, tesselyn } from '../base/bridges.ts'
import { usePolled } from '../base/use-answer.ts'
import { Note } from '../controls/note.tsx'
import { DisclosureRow, SettingsBlock, SettingsRow, SettingsSection } from '../controls/rows.tsx'
import { SelectMenu, type SelectMenuOption } from '../controls/select-menu.tsx'
import { effectiveExternalMode, externalMcpStatusLine, hasExternalClient } from './external-mcp-status.ts'
import styles from './sections.module.css'

const POLL_MS = 3000

const MODES: readonly SelectMenuOption<ExternalMcpMode>[] = [
  { value: 'orvane', label: 'Orvane', detail: 'Orvane tools, playtests, skills and memory' },
  { value: 'native', label: 'Roblox Studio MCP', detail: "Roblox's built-in server" },
  { value: 'off', label: 'Off', detail: 'No Roblox tools' },
]

/**
 * Without `getExternalMcp` on the bridge this gives undefined instead of throwing. It stands
 * outside the component, so the polling hook gets the same function at each render.
 */
const getStatus = () => agentFn(tesselyn(), 'getExternalMcp')?.()

const TITLE = 'Claude Code and Codex'

/**
 * The polling hook sits in `ServedClients`, so on other platforms this section never asks for the
 * status.
 */
export const ExternalMcpSection = () =>
  tesselyn().platform === 'darwin' ? (
    <ServedClients />
  ) : (
    <SettingsSection title={TITLE}>
      <SettingsRow
        label="Roblox tools"
        hint="On macOS, Claude Code and Codex can use Orvane's Roblox tools. On this computer they can't yet."
      />
    </SettingsSection>
  )

function ServedClients() {
  const [status, setStatus] = usePolled(getStatus, POLL_MS)
  const [isBusy, setIsBusy] = useState(false)

  async function choose(mode: ExternalMcpMode) {
    setIsBusy(true)
    try {
      // The menu's value is derived from the status, so after a failed switch, which sets none, it
      // still shows the mode of the last known status.
      setStatus(await tesselyn().setExternalMcp(mode))
    } catch (cause) {
      console.warn('[settings] outside agents not switched', cause)
    }
    // Reached after a failure too, as the `catch` does not rethrow; otherwise the menu would stay
    // disabled.
    setIsBusy(false)
  }
  return status && <ExternalMcpCard status={status} isBusy={isBusy} onChoose={choose} />
}

interface ExternalMcpCardProps {
  status: ExternalMcpStatus
  isBusy: boolean
  onChoose: (mode: ExternalMcpMode) => void
}

/**
 * The menu is disabled during a switch, so that two can't overlap, and when neither client was
 * detected.
 */
export function ExternalMcpCard({ status, isBusy, onChoose }: ExternalMcpCardProps) {
  const { kind, text } = externalMcpStatusLine(status)
  return (
    <SettingsSection title={TITLE}>
      <SettingsRow
        label="Roblox tools"
        hint="Choose Orvane to use Orvane's Roblox tools, playtests, skills and project memory inside Claude Code or Codex, working on the place open in Studio."
      >
        <SelectMenu
          kind="settings"
          side="bottom"
          align="end"
          wide
          ariaLabel="Roblox tools in Claude Code and Codex"
          value={effectiveExternalMode(status)}
          options={MODES}
          disabled={isBusy || !hasExternalClient(status)}
          onChange={onChoose}
        />
      </SettingsRow>
      <SettingsBlock>
        <Note kind={kind === 'error' ? 'error' : 'status'} className={styles.selectable}>
          {text}
        </Note>
      </SettingsBlock>
      <DisclosureRow label="How to use">
        <ol className={styles.steps}>
          <li>Pick Orvane above. You need to be signed in to Orvane.</li>
          <li>Restart Claude Code or Codex. With Orvane chosen, it can start Orvane in the background on its own.</li>
          <li>Ask it to build something in your open Studio place.</li>
        </ol>
      </DisclosureRow>
    </SettingsSection>
  )
}
