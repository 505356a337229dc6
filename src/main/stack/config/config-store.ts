/*
 * Holds the active configuration and replaces it with one from the cache file or the backend, but
 * only after its signature has been verified. A refresh fetches, verifies, writes the cache and
 * then adopts; readers get whatever is active at that moment. Runs can pin the active
 * configuration, and a newer one then waits until the last pin is gone. init belongs before the
 * first refresh, so that the request can carry the cached etag.
 */
import { readFileSync } from 'node:fs'
import { fieldsOf, textOf } from '../../../shared/outside-data.ts'
import { createSingleFlight } from '../../../shared/single-flight.ts'
import type { ConfigStatus } from '../../../shared/stack.ts'
import { replaceFileSync } from '../../stores/small-files.ts'
import type { BackendClient } from '../backend.ts'
import { createListeners } from '../listeners.ts'
import { BUNDLED_CONFIG, type ConfigPayload, isEnvelope, samePayload } from './config-payload.ts'
import { type PublicKeys, type VerifyFailure, verifyEnvelope } from './signatures.ts'

const VERIFY_FAILURE_COPY: Record<VerifyFailure, string> = {
  'no-key-for-id': 'Config was signed with a key this build does not know.',
  'unsupported-alg': 'Config used an unexpected signature algorithm.',
  'malformed-key': 'The signing key for this config could not be read.',
  'malformed-signature': 'The config signature was malformed.',
  'bad-signature': 'The config signature did not match its contents.',
}

export interface ConfigSnapshot {
  readonly payload: Readonly<ConfigPayload>
  readonly source: 'bundled' | 'cache' | 'network'
  readonly configVersion: string
  readonly promptVersion: string
}

/**
 * Freezes the payload it is given, not a copy, and only at the top level: the records inside are
 * not frozen.
 */
const snapshotOf = (payload: ConfigPayload, source: ConfigSnapshot['source']): ConfigSnapshot => ({
  payload: Object.freeze(payload),
  source,
  configVersion: payload.config_version,
  promptVersion: payload.prompt_version,
})

export interface ConfigStoreOptions {
  backend: BackendClient
  appVersion: string
  publicKeys: PublicKeys
  cachePath: string
}

/** The cache is verified like an answer of the backend: anybody may have written that file. */
function readCache({ cachePath, publicKeys }: ConfigStoreOptions) {
  let file: Record<string, unknown> = {}
  try {
    file = fieldsOf(JSON.parse(readFileSync(cachePath, 'utf8')))
  } catch (error) {
    // A missing file is normal on a first launch and passes silently; broken JSON and other read
    // errors leave a warning.
    if (error instanceof SyntaxError) console.warn('[config] cache file is not JSON, ignoring it.')
    else if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.warn('[config] could not read cache:', error)
  }
  // The shape is checked before the signature, so verifyEnvelope gets only complete envelopes.
  if (file.version !== 1 || !isEnvelope(file.envelope)) return undefined
  const verified = verifyEnvelope(file.envelope, publicKeys)
  if (verified.ok) return { payload: verified.payload, etag: textOf(file.etag) || undefined }
  console.warn(`[config] cached config failed verification (${verified.reason}), ignoring it.`)
  return undefined
}

/** The signed remote configuration. Nothing unverified is adopted, and after a failure the active one stays. */
export function createConfigStore(options: ConfigStoreOptions) {
  const { backend, appVersion, publicKeys, cachePath } = options
  const listeners = createListeners<[ConfigSnapshot, ConfigStatus]>('[config] listener threw:')
  const confirmations = createListeners<[]>('[config] listener threw:')
  const flight = createSingleFlight<void>()
  const outcome: Pick<ConfigStatus, 'lastFetchAtMs' | 'lastErrorAtMs' | 'lastError'> = {
    lastFetchAtMs: null,
    lastErrorAtMs: null,
    lastError: null,
  }
  let active = snapshotOf(BUNDLED_CONFIG, 'bundled')
  /** A new configuration, held back while a run has the active one pinned. */
  let pending: ConfigSnapshot | undefined
  let pins = 0
  let etag: string | undefined

  const versions = () => ({ configVersion: active.configVersion, promptVersion: active.promptVersion })
  const status = (): ConfigStatus => ({
    source: active.source,
    ...versions(),
    ...outcome,
    refreshing: flight.isRunning(),
    pendingVersion: pending?.configVersion ?? null,
  })

  function adopt(next: ConfigSnapshot) {
    // The latest answer decides. If c1 is waiting behind an active c0 and the backend goes back to
    // c0, c1 is dropped here and the next line returns.
    pending = undefined
    // The source counts too: the same payload arriving from the network after the cache is adopted
    // again, so that the status shows 'network'.
    if (next.source === active.source && samePayload(next.payload, active.payload)) return
    if (pins > 0) pending = next
    else {
      active = next
      listeners.notify(active, status())
    }
  }

  // The time of the last error is left standing; only its message is cleared.
  const recordSuccess = () => void Object.assign(outcome, { lastFetchAtMs: Date.now(), lastError: null })
  const recordFailure = (lastError: string) => void Object.assign(outcome, { lastErrorAtMs: Date.now(), lastError })

  async function fetchConfig(): Promise<void> {
    const answer = await backend.get(`/config?app_version=${encodeURIComponent(appVersion)}`, { etag })
    if (answer.ok === 'not-modified') {
      recordSuccess()
      return confirmations.notify()
    }
    if (!answer.ok) return recordFailure(answer.error.message)
    const envelope = answer.data
    if (!isEnvelope(envelope)) return recordFailure('The config response was not in a shape this app understands.')
    const verified = verifyEnvelope(envelope, publicKeys)
    if (!verified.ok) return recordFailure(VERIFY_FAILURE_COPY[verified.reason])

    recordSuccess()
    // Replaced only after verification. With the etag of a rejected answer, the next request could
    // be told that nothing changed, and the rejected configuration would pass as confirmed.
    etag = answer.etag
    try {
      // The whole envelope is stored, signature included, because the next launch verifies it
      // again. A failed write costs only the cached copy: the configuration is still adopted
      // below.
      replaceFileSync(cachePath, JSON.stringify({ version: 1, envelope, fetchedAtMs: Date.now(), etag }))
    } catch (error) {
      console.warn('[config] could not write cache:', error)
    }
    adopt(snapshotOf(verified.payload, 'network'))
  }

  return {
    /** Adopts the cached configuration. It fetches nothing. */
    init(): void {
      const cache = readCache(options)
      if (!cache) return
      // Sent with the next fetch, so that an unchanged configuration can be confirmed without
      // being sent again.
      etag = cache.etag
      adopt(snapshotOf(cache.payload, 'cache'))
    },

    /** Never rejects: a failure stands in the status. */
    async refresh(): Promise<ConfigStatus> {
      // Calls that overlap share one fetch, and each then reads the status for itself.
      await flight.run(() =>
        fetchConfig().catch((error) => {
          console.error('[config] unexpected refresh error:', error)
          recordFailure('Config could not be refreshed.')
        }),
      )
      return status()
    },

    /** Keeps the active configuration in force until every pin is released. */
    beginRun() {
      // Makes a second release of the same pin harmless; without it the count would fall below the
      // number of runs still holding one.
      let isHeld = true
      pins += 1
      return {
        snapshot: active,
        release() {
          if (isHeld) pins -= 1
          isHeld = false
          // adopt decides again. With two pins, the first release leaves one, so the configuration
          // goes back to waiting; the second leaves none, and it becomes active and is announced.
          if (pending) adopt(pending)
        },
      }
    },

    current: () => active,
    status,
    versions,
    onChanged: listeners.add,
    /** The backend answered that the configuration held here is still current. */
    onConfirmed: confirmations.add,
    getPrompts: () => active.payload.prompts,
    // A value that is missing or empty becomes null.
    getPromptAppendix: () => textOf(active.payload.prompt_appendix) || null,
    getSkills: () => active.payload.skills,
    getModelCatalog: () => active.payload.model_catalog,
    getFlags: () => active.payload.flags,
    getRendererOverride: () => active.payload.renderer_override,
    getProjectHashSalt: () => textOf(active.payload.project_hash_salt) || null,
  }
}

export type ConfigStore = ReturnType<typeof createConfigStore>
