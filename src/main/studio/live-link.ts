import { errorMessage } from '../../shared/outcome.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import type { StudioClient } from './client.ts'
import type { Snapshots } from './snapshot.ts'

/** Studio's program may run on without reaching Studio. It is then restarted, but not more often than this. */
const RECYCLE_AFTER_FAILS = 4
const RECYCLE_MIN_INTERVAL_MS = 45_000

export interface LiveLinkOptions {
  /** Holds the link and the last snapshot for all other modules. */
  state: {
    studio?: StudioClient
    snapshot?: AgentSnapshot
    /** Stops the runs that cannot do without Studio. True when there were any. */
    stop(reason: 'disconnect'): boolean
  }
  snapshots: Snapshots
  createClient(): StudioClient
  /** Called with each snapshot of the live client. */
  onSnapshot?(client: StudioClient, snapshot: AgentSnapshot): void
  now?: () => number
}

/** Studio tells of its windows, but not of the one in use: its game may be starting, or the user has to choose. */
function lacksPlaceInUse({ studios }: AgentSnapshot): boolean {
  const listed = studios.filter(({ isPlaying }) => isPlaying !== undefined)
  return listed.length > 0 && !listed.some(({ active }) => active)
}

/** Keeps the one live client and the last snapshot. A failure of Studio is part of the snapshot and never thrown. */
export function createLiveLink({ state, snapshots, createClient, onSnapshot, now = Date.now }: LiveLinkOptions) {
  let connecting: Promise<AgentSnapshot> | undefined
  let recycledAt = 0
  let isClosed = false
  let pollsBegun = 0
  /** The number of the poll from which the last snapshot came. */
  let newestPoll = 0

  async function open(): Promise<AgentSnapshot> {
    // The link was closed while the previous one was ending.
    if (isClosed) return snapshots.emptySnapshot([])
    const client = createClient()
    state.studio = client
    try {
      await client.connect()
    } catch (cause) {
      await client.close()
      const snapshot = snapshots.emptySnapshot([`Failed to connect to StudioMCP: ${errorMessage(cause)}`])
      if (state.studio === client) {
        state.studio = undefined
        state.snapshot = snapshot
      }
      return snapshot
    }
    return take(client)
  }

  async function take(client: StudioClient, previous?: AgentSnapshot): Promise<AgentSnapshot> {
    pollsBegun += 1
    const poll = pollsBegun
    const snapshot = await snapshots.buildSnapshot(client, previous)
    // The client was replaced meanwhile, or an earlier poll may have begun before Play ended.
    if (state.studio !== client || poll < newestPoll) return state.snapshot ?? snapshot
    newestPoll = poll
    state.snapshot = snapshot
    onSnapshot?.(client, snapshot)
    return snapshot
  }

  async function drop() {
    const client = state.studio
    state.studio = undefined
    await client?.close()
  }

  /** Callers share a link that is being made. */
  function connect(): Promise<AgentSnapshot> {
    if (isClosed) return Promise.resolve(snapshots.emptySnapshot([]))
    connecting ??= drop()
      .then(open)
      .finally(() => {
        connecting = undefined
      })
    return connecting
  }

  async function reconnect(): Promise<AgentSnapshot> {
    const hasStoppedRuns = state.stop('disconnect')
    const snapshot = await connect()
    // A chat resumes its stopped turn when it sees Studio come back, so even a quick restart shows as one outage.
    return hasStoppedRuns && snapshot.connected ? { ...snapshot, connected: false, link: 'degraded' } : snapshot
  }

  function recycleStudio(): Promise<AgentSnapshot> {
    recycledAt = now()
    return reconnect()
  }

  async function refresh(): Promise<AgentSnapshot> {
    const client = state.studio
    if (connecting || !client) return connect()
    if (client.hasExited()) return reconnect()
    const snapshot = await take(client, state.snapshot)
    const isSilent = !snapshot.connected && snapshots.failStreak(client) >= RECYCLE_AFTER_FAILS
    const isDead = isSilent && !lacksPlaceInUse(snapshot)
    return isDead && state.studio === client && now() - recycledAt >= RECYCLE_MIN_INTERVAL_MS
      ? recycleStudio()
      : snapshot
  }

  return {
    connect,
    refresh,

    /** After a sleep of the computer the link often looks alive and is not. One poll finds out. */
    async recoverAfterWake(): Promise<AgentSnapshot> {
      const client = state.studio
      if (connecting || !client || client.hasExited()) return refresh()
      const { result } = await client.getStudioState({ isPoll: true })
      return result.ok || state.studio !== client ? refresh() : recycleStudio()
    },

    async close() {
      isClosed = true
      await drop()
    },
  }
}

export type LiveLink = ReturnType<typeof createLiveLink>
