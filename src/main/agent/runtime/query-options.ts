import type { Options } from '@anthropic-ai/claude-agent-sdk'
import { COMPACT_COMMAND } from '../../../shared/context-window.ts'
import { findModel, modelMaxOutputTokens, modelSupportsVision, resolvePickerModels } from '../../../shared/models.ts'
import { AUTO_APPROVED_TOOL_NAMES, IMAGE_TOOL_NAMES } from '../../../shared/tool-names.ts'
import type { ProviderEnv } from '../../provider.ts'
import type { ActiveRun } from '../core-state.ts'
import type { RunOpts } from '../run-request.ts'
import { buildAgentEnv } from './provider-env.ts'
import type { QueryStart } from './query-loop.ts'

const MAX_TURNS = { ask: 30, agent: 200 }

/** Under this name the runtime hands out its tool for subagents, the only one of its own tools that the agent gets. */
const SUBAGENT_ENABLE_TOOLS_NAME = 'Task'

/** Where the agent runtime is and keeps its things. */
export interface RuntimeHome {
  /** The runtime's working folder, under which it also stores its sessions. */
  folder: string
  configFolder: string
  /** Left out, the runtime looks for its program itself. */
  program?: string
  /** The environment of the runtime's program; by default this process's. */
  environment?: NodeJS.ProcessEnv
}

export interface QueryOptionsRequest {
  run: ActiveRun
  request: RunOpts
  provider: ProviderEnv
  from: QueryStart
  home: RuntimeHome
}

/**
 * What holds for every query. Nothing of the user's own settings for the runtime gets in, and no tool runs unasked but
 * those that only read.
 */
export function queryOptions({ run, request, provider, from, home }: QueryOptionsRequest): Options & { model: string } {
  const { model, effort, thinking } = request
  const entry = resolvePickerModels().availableModels.find(({ id }) => id === model) ?? findModel(model)
  const limits = { contextWindow: entry?.contextWindow, maxOutputTokens: modelMaxOutputTokens(model) }
  const isConversation = from.prompt !== COMPACT_COMMAND
  return {
    model,
    tools: [SUBAGENT_ENABLE_TOOLS_NAME],
    // As the runtime's own option, this list would print a warning with every run.
    settings: { permissions: { allow: [...AUTO_APPROVED_TOOL_NAMES] } },
    settingsDelivery: 'initialize',
    ...(!modelSupportsVision(model) && { disallowedTools: [...IMAGE_TOOL_NAMES] }),
    permissionMode: 'default',
    // With any source, the runtime would also delete the sessions that were not used for 30 days.
    settingSources: [],
    strictMcpConfig: true,
    maxTurns: MAX_TURNS[run.mode],
    includePartialMessages: true,
    forwardSubagentText: true,
    // Without "display" Claude models send only short notes on their progress in place of their thoughts.
    thinking: thinking === false ? { type: 'disabled' } : { type: 'adaptive', display: 'summarized' },
    ...(thinking !== false && effort && { effort }),
    ...(isConversation && {
      // As typed: "@" names no file of this computer, and "/" no command of the runtime.
      verbatimPrompts: true,
      // The runtime then reports when the model has got a message that the user sent during the run.
      extraArgs: { 'replay-user-messages': null },
    }),
    ...(from.sessionId && { resume: from.sessionId, resumeSessionAt: from.resumeAt }),
    env: buildAgentEnv({
      provider,
      model,
      limits,
      thinking,
      configFolder: home.configFolder,
      inherited: home.environment,
    }),
    cwd: home.folder,
    pathToClaudeCodeExecutable: home.program,
  }
}
