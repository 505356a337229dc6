import { createBridges } from '../../bridge/bridge.ts'
import type { RawWire } from '../../bridge/wire.ts'
import type { AgentEvent } from '../../shared/agent-events.ts'
import type { Ask, RequestChannel } from '../../shared/channels.ts'
import { refuse } from '../../shared/outcome.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import { writePref } from '../base/prefs.ts'
import { readDemoSettings } from '../demo/address.ts'
import { createDemoApplication } from '../demo/application.ts'
import type { Seeds } from '../demo/chats.ts'
import type { Run, RunsOptions } from '../demo/runs.ts'
import { snapshotFor } from '../demo/snapshots.ts'

/** The agent core takes no empty answers, and a plan with remarks goes back to the agent as a yes. */
const judgeAsTheCore: RunsOptions['judge'] = ({ kind }, { answers = [], planApproved, planFeedback }) => {
  if (kind === 'questions' && answers.length === 0) return refuse('answers required to continue')
  if (kind === 'plan' && !planApproved && !planFeedback) return refuse('planApproved or planFeedback required')
  return { ok: true, isApproved: true }
}

interface TestBridgeOptions extends Seeds {
  /** How Studio is at the start; connected and ready unless said. */
  studio?: Partial<AgentSnapshot>
  /** Switches as in the address of the demonstration, such as "stack=account". */
  address?: string
}

/**
 * The application as a page knows it, for tests: it stores chats, parks cards and stops runs by itself, and what its
 * agent does the test says. Hand `tesselyn` to what you test, or put it on the window.
 */
export function createTestBridge({ studio, address, ...seeds }: TestBridgeOptions = {}) {
  const settings = readDemoSettings(new URLSearchParams(address))
  const application = createDemoApplication({ settings, judge: judgeAsTheCore, ...seeds })
  const { answer, push, runs, chats, images } = application
  writePref('hasOnboarded', settings.scenario !== 'onboarding')
  const log: { channel: string; ask: unknown }[] = []
  let latest: Run | undefined
  let snapshot = { ...snapshotFor(settings), ...studio }
  let isMemoryEnabled = true

  const raw: RawWire = {
    ...application.raw,
    invoke(channel, ...args) {
      log.push({ channel, ask: structuredClone(args.length > 1 ? args : args[0]) })
      return application.raw.invoke(channel, ...args)
    },
  }

  answer({
    'agent:connect': () => snapshot,
    'agent:run'({ runId = `run-${Date.now()}`, chatId, allowWithoutStudio }) {
      if (!snapshot.connected && !allowWithoutStudio) {
        throw new Error('Studio is not connected. Open a place in Roblox Studio and try again.')
      }
      latest = runs.start(runId, chatId)
      return { runId }
    },
    'agent:loadChatImage'({ id }) {
      const image = images.get(id)
      return image ? { ok: true, ...image } : { ok: false }
    },
    'agent:getContextTokens': () => ({}),
    'agent:getMemoryEnabled': () => isMemoryEnabled,
    'agent:setMemoryEnabled'({ enabled }) {
      isMemoryEnabled = enabled
      return enabled
    },
    'agent:getExternalMcp': () => OUTSIDE,
    'agent:setExternalMcp': ({ mode }) => ({ ...OUTSIDE, mode }),
  })

  return {
    ...createBridges(raw, { arguments: ['--tesselyn-app-version=1.2.3'], platform: 'win32' }),
    /** What lies under the bridges, for a page that is joined in another way. */
    raw,
    /** Answers these channels as the test wants: late, with a failure, with anything else. */
    answer,
    /** Sends news to the page, also such as no run of today could send. */
    push,
    /** What the page asked on this channel so far. */
    asked: <Channel extends RequestChannel>(channel: Channel) =>
      log.filter((one) => one.channel === channel).map(({ ask }) => ask as Ask<Channel>),
    chats,
    runs,

    /** The run that the page started last. Say with `send` what it does, with `ask` on which card it waits. */
    run(): Run {
      if (!latest) throw new Error('The page has started no run.')
      return latest
    },
    /** Studio changes, and the page hears of it. Runs end with the connection. */
    setStudio(change: Partial<AgentSnapshot>) {
      snapshot = { ...snapshot, ...change }
      if (!snapshot.connected) for (const run of runs.going()) run.send(STUDIO_LOST)
      push('agent:snapshot', snapshot)
    },
  }
}

const STUDIO_LOST: AgentEvent = {
  type: 'error',
  message: 'Studio connection lost during this run; stopped. Focus Studio and send again.',
  reason: 'disconnect',
}

const OUTSIDE = { mode: null, clients: [], serving: false, connections: 0, headless: false }

/** The end of a run that went well. */
export const DONE: Extract<AgentEvent, { type: 'done' }> = {
  type: 'done',
  finalText: '',
  numTurns: 1,
  durationMs: 1000,
  usedTools: true,
  meter: {
    tokens: { input: 0, output: 0, cacheRead: 0, cacheCreation: 0, total: 0 },
    dollarsAuthoritative: null,
    dollarsSdkEstimate: null,
  },
}
