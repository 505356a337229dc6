import type { Readiness, ReadinessStep } from '../../shared/studio.ts'
import type { ConnectionStatus } from '../base/studio-connection.ts'

export interface ConnectChecklist {
  studioProcessRunning: boolean
  /** Studio's MCP server answers, whether or not a place is usable yet. */
  mcpEnabled: boolean
  /** One place is connected. */
  placeReady: boolean
}

export interface StudioFacts {
  connStatus: ConnectionStatus
  readiness?: Readiness
}

export function connectChecklistFromConnection(
  { connStatus, readiness }: StudioFacts,
  studioProcessRunning: boolean,
): ConnectChecklist {
  const statusOf = (stepId: ReadinessStep['id']) => readiness?.steps.find(({ id }) => id === stepId)?.status
  const connected = connStatus === 'connected'
  const needsStudioPick = statusOf('pick-studio') === 'action-needed'
  return {
    studioProcessRunning,
    mcpEnabled: needsStudioPick || connected || statusOf('enable-mcp') === 'ok',
    placeReady: connected && !needsStudioPick,
  }
}

export const connectChecklistDone = ({ studioProcessRunning, mcpEnabled, placeReady }: ConnectChecklist) => ({
  launch: studioProcessRunning || mcpEnabled || placeReady,
  connect: placeReady,
})

export type ConnectStepsDone = ReturnType<typeof connectChecklistDone>
