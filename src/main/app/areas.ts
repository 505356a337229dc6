import type { WebPage } from '../../platform/shell.ts'
import type { Handlers } from '../channels.ts'
import type { TeardownStep } from './quit.ts'

/** What the start and the end of the application need of the area that runs agents. */
export interface AgentArea {
  handlers: Handlers<'agent' | 'blender' | 'settings' | 'usage'>
  hasActiveRuns(): boolean
  /** Ends the runs that a lost page was streaming; those that wait for an answer stay. Never throws. */
  abortRunsForRendererRecovery(): void
  /** The page was loaded anew and knows nothing of the runs. They go on. */
  leaveRuns(page: WebPage): void
  startExternalMcp(options: ExternalMcpOptions): void
  teardown: readonly TeardownStep[]
}

export interface ExternalMcpOptions {
  isHeadless(): boolean
  /** Hears how many outside agents are connected, whenever that changes. */
  onConnections(count: number): void
}
