import { randomUUID } from 'node:crypto'
import { RUN_REFUSED, type RunRequest } from '../../shared/agent-events.ts'
import { gatewayRefusalForLocalRoute } from '../../shared/models.ts'
import {
  ADD_API_KEY,
  isProviderAuthError,
  MODEL_UNAVAILABLE,
  OUT_OF_CREDIT,
  SIGN_IN_TO_RUN,
} from '../../shared/run-failures.ts'
import type { ProviderEnv } from '../provider.ts'
import { zeroFinish } from '../stack/runs/run-records.ts'
import { startWithPatience } from '../stack/runs/start-with-patience.ts'
import type { getStack } from '../stack/stack.ts'

/** How a run reaches a model; without a provider of its own it uses the user's key. */
export interface RunRoute {
  provider?: ProviderEnv
  billingRunId?: string
}

export interface RunRouteOptions {
  isPackaged: boolean
  /** Development only: every run goes over the user's own key. */
  prefersLocalKey(): boolean
  hasLocalKey(): boolean
  isOnline(): boolean
  projectKey(): string | null
  stack: typeof getStack
}

/** A metered run fails by its own access to the model. The page would take that for a failure of the user's key. */
export function meteredFailure(message: string): string {
  if (isProviderAuthError(message)) {
    return `${RUN_REFUSED}Orvane's access to the model was refused. Send your message again.`
  }
  if (MODEL_UNAVAILABLE.test(message)) {
    return `${RUN_REFUSED}This model isn't available right now. Switch to a different model, then send again.`
  }
  if (!OUT_OF_CREDIT.test(message)) return message
  return `${RUN_REFUSED}There is no credit left for this run. Your account has the details.`
}

/** Decides who pays for a run. A run that cannot start throws with words for the user. */
export function createRunRouter(options: RunRouteOptions) {
  const { isPackaged, prefersLocalKey, hasLocalKey, isOnline, projectKey, stack } = options

  function overOwnKey(model: string): RunRoute {
    const refusal = gatewayRefusalForLocalRoute(model)
    if (refusal) throw new Error(refusal)
    return {}
  }

  /** Returns nothing when the start was stopped meanwhile. */
  return async (
    request: RunRequest,
    signal: AbortSignal,
    onWaiting: (reason: 'startup' | 'network') => void,
  ): Promise<RunRoute | undefined> => {
    const { model, mode, chatId = null } = request
    if (!isPackaged && (request.preferLocalApiKey === true || prefersLocalKey())) {
      const route = overOwnKey(model)
      if (!hasLocalKey()) throw new Error(ADD_API_KEY)
      return route
    }

    const service = stack()
    const runs = service?.mode === 'remote' ? service.runs : undefined
    if (!isPackaged && !runs) {
      overOwnKey(model)
      throw new Error(
        'This build is in local mode, so runs cannot be metered. Turn on Settings → Advanced → Use this key, or unset TESSELYN_FORCE_LOCAL.',
      )
    }
    if (!runs) return overOwnKey(model)

    const runId = randomUUID()
    const started = await startWithPatience(
      runs.start,
      { runId, projectKey: projectKey(), chatId, model, mode: mode === 'ask' ? 'ask' : 'agent', signal },
      { isOnline, onWaiting },
    )
    // The backend may have opened the run although its answer was lost. An open run counts against the user's limit.
    if (signal.aborted || started.ok !== true) void runs.finish(runId, zeroFinish(signal.aborted ? 'aborted' : 'error'))
    if (signal.aborted) return undefined
    if (started.ok === false) throw new Error(started.message)
    if (started.ok === 'unmetered') {
      if (!isPackaged) throw new Error(SIGN_IN_TO_RUN)
      return overOwnKey(model)
    }
    const { runId: billingRunId, baseUrl, authToken, provider: kind } = started
    return { billingRunId, provider: { baseUrl, authToken, kind } }
  }
}

export type ChooseRoute = ReturnType<typeof createRunRouter>
