import { errorMessage } from '../../shared/outcome.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import type { StudioClient } from './client.ts'
import type { Snapshots } from './snapshot.ts'

/** A link whose program lives but no longer reaches Studio is started anew, though not all the time. */
const RECYCLE_AFTER_FAILS = 4
const RECYCLE_MIN_INTERVAL_MS = 45_000

export interface LiveLinkOptions {
  /** Where everybody finds the link and what it told last. */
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

/** Keeps the one live client and the last snapshot. A failure of Studio is part of the snapshot and never thrown. */
export function createLiveLink({ state, snapshots, createClient, onSnapshot, now = Date.now }: LiveLinkOptions) {
  let connecting: Promise<AgentSnapshot> | undefined
  let recycledAt = 0
  let isClosed = false
  let asked = 0
  /** Which question the last snapshot answers. */
  let answered = 0

  async function open(): Promise<AgentSnapshot> {
    // Closed while the link before this one was taken down.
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
    asked += 1
    const question = asked
    const snapshot = await snapshots.buildSnapshot(client, previous)
    if (state.studio !== client) return snapshot
    // Play may have ended while an earlier question was on its way.
    if (question < answered && state.snapshot) return state.snapshot
    answered = question
    state.snapshot = snapshot
    onSnapshot?.(client, snapshot)
    return snapshot
  }

  async function drop() {
    const client = state.studio
    state.studio = undefined
    await client?.close()
  }

  /** Whoever asks while the link is being made gets that link. */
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
    const isDead = !snapshot.connected && snapshots.failStreak(client) >= RECYCLE_AFTER_FAILS
    return isDead && state.studio === client && now() - recycledAt >= RECYCLE_MIN_INTERVAL_MS
      ? recycleStudio()
      : snapshot
  }

  return {
    connect,
    refresh,

    /** A machine that slept often leaves a link that looks alive; one question shows whether it is. */
    async recoverAfterWake(): Promise<AgentSnapshot> {
      const client = state.studio
      if (connecting || !client || client.hasExited()) return refresh()
      const { result } = await client.getStudioState()
      return result.ok || state.studio !== client ? refresh() : recycleStudio()
    },

    async close() {
      isClosed = true
      await drop()
    },
  }
}

export type LiveLink = ReturnType<typeof createLiveLink>
