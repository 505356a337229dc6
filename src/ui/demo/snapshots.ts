/*
 * Builds a made-up Studio snapshot for each demo scenario. `snapshotFor` first fills in a
 * complete, connected snapshot and then, for `disconnected` and `setup`, spreads a partial one
 * over it. Whatever the partial leaves out, such as the model list, comes through unchanged. Any
 * other scenario gets the ready snapshot as it is.
 */
import { BUILTIN_PICKER_MODELS, DEFAULT_PICKER_MODEL } from '../../shared/models.ts'
import type { AgentSnapshot, ReadinessStep } from '../../shared/studio.ts'
import type { DemoSettings } from './address.ts'

const DEMO_ROBLOX_PLACE_ID = '5501234567'
/**
 * Must keep the format of `projectKey` in `snapshotFor`, which gives this same key,
 * `place:5501234567`, in the `demo` scenario.
 */
export const DEMO_PROJECT_KEY = `place:${DEMO_ROBLOX_PLACE_ID}`
const SHOOTER = { name: 'Zombie Shooter', robloxPlaceId: '123456' }
const SHOPBUG_LITE_ID = 'stealth/cat-jam'

const MCP_STEP: ReadinessStep = {
  id: 'enable-mcp',
  title: 'Studio MCP enabled',
  status: 'ok',
  detail: 'Connected to Roblox Studio.',
}
const TOOLS_STEP: ReadinessStep = {
  id: 'enable-tools',
  title: 'Required tools available',
  status: 'ok',
  detail: 'execute_luau, multi_edit and others are enabled.',
}

/**
 * Clears every field that would still point at a place or a Studio; one left out here would show
 * the ready value beside `connected: false`.
 */
const OFFLINE: Partial<AgentSnapshot> = {
  connected: false,
  link: 'offline',
  place: null,
  placeId: null,
  robloxPlaceId: null,
  projectKey: null,
  studios: [],
  activeStudioSet: false,
  toolCount: 0,
  readiness: {
    status: 'needs-setup',
    steps: [
      {
        ...MCP_STEP,
        status: 'action-needed',
        detail: 'Open Roblox Studio and enable “Enable Studio as MCP server”, then reconnect.',
      },
    ],
  },
  warnings: ['Could not reach Roblox Studio. Is it open with MCP enabled?'],
}

/**
 * The connection stays live here: only the tool count, 12 instead of 27, and the second readiness
 * step differ from the ready snapshot.
 */
const NEEDS_TOOLS: Partial<AgentSnapshot> = {
  toolCount: 12,
  readiness: {
    status: 'needs-setup',
    steps: [
      MCP_STEP,
      {
        ...TOOLS_STEP,
        status: 'action-needed',
        detail: 'Enable “Execute Luau” and “Edit Script” in Studio’s MCP settings, then reconnect.',
        tools: ['execute_luau', 'multi_edit'],
      },
    ],
  },
}

/** The Studio snapshot of a scenario. */
export function snapshotFor(settings: DemoSettings, scenario = settings.scenario): AgentSnapshot {
  const isDemo = scenario === 'demo'
  const { name, robloxPlaceId } = isDemo ? { name: settings.demoPlace, robloxPlaceId: DEMO_ROBLOX_PLACE_ID } : SHOOTER
  // The model to relabel is copied, because `BUILTIN_PICKER_MODELS` is shared and must not change.
  const ready: AgentSnapshot = {
    connected: true,
    link: 'live',
    place: name,
    placeId: '1',
    robloxPlaceId,
    projectKey: `place:${robloxPlaceId}`,
    state: null,
    studios: [{ id: '1', name: `${name} (placeId: ${robloxPlaceId})`, robloxPlaceId, active: true }],
    activeStudioSet: true,
    toolCount: 27,
    tools: [],
    requiredTools: [],
    readiness: { status: 'ready', steps: [MCP_STEP, TOOLS_STEP] },
    warnings: [],
    availableModels: BUILTIN_PICKER_MODELS.map((model) =>
      settings.SHOPBUG_UI && model.id === SHOPBUG_LITE_ID ? { ...model, label: 'Ling 3.1 Flash' } : model,
    ),
    defaultModel: isDemo && (settings.SHOPBUG_UI || settings.FILM6) ? SHOPBUG_LITE_ID : DEFAULT_PICKER_MODEL,
  }
  // The partial has to come last in the spread, since later keys win.
  if (scenario === 'disconnected') return { ...ready, ...OFFLINE }
  return scenario === 'setup' ? { ...ready, ...NEEDS_TOOLS } : ready
}
