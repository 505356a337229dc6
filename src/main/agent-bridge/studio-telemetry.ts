import type { AgentSnapshot, ReadinessStep } from '../../shared/studio.ts'
import type { getStack } from '../stack/stack.ts'

/** The first readiness step that keeps Studio from connecting. */
function connectFailReason(snapshot: Pick<AgentSnapshot, 'readiness' | 'studios'> | undefined): string {
  if (!snapshot) return 'error'
  const step = (id: ReadinessStep['id']) => snapshot.readiness.steps.find((one) => one.id === id)
  const isOpen = (id: ReadinessStep['id']) => (step(id)?.status ?? 'ok') !== 'ok'
  if (isOpen('enable-mcp')) return 'mcp_off'
  if (snapshot.studios.length === 0) return 'not_running'
  if (step('pick-studio')?.status === 'action-needed') return 'pick_studio'
  if (isOpen('enable-tools')) return 'tools_off'
  return isOpen('provider-auth') ? 'provider_auth' : 'error'
}

/** Reports each connected place once, and the reason of a failed connection whenever it changes. */
export function createStudioTelemetry({ stack }: { stack: typeof getStack }) {
  const reportedConnections = new Set<string>()
  let lastConnectFailReason: string | undefined

  return (snapshot: AgentSnapshot | undefined) => {
    const current = stack()
    if (snapshot?.connected) {
      lastConnectFailReason = undefined
      const { projectKey } = snapshot
      if (!current || !projectKey || reportedConnections.has(projectKey)) return
      reportedConnections.add(projectKey)
      current.telemetry.captureStudioConnected({ project_hash: current.projectHash(projectKey) })
      return
    }
    const reason = connectFailReason(snapshot)
    if (reason === lastConnectFailReason) return
    lastConnectFailReason = reason
    current?.telemetry.captureStudioConnectFailed({ reason })
  }
}
