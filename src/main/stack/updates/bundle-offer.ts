import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { fieldsOf, isFilledText, isRecord, textOf } from '../../../shared/outside-data.ts'
import type { BackendClient } from '../backend.ts'
import { isSignedEnvelope, type PublicKeys, type SignedEnvelope, verifyEnvelope } from '../config/signatures.ts'
import { UPDATE_SERVICE_UNREACHABLE } from './update-message.ts'

/** The page bundle that the backend offers. */
export interface RendererOverride {
  bundle_version: string
  min_app_version: string
  /** Of the archive, in hex. */
  sha256: string
  /** Ed25519 in base64, over the lower-case digest. */
  signature: string
  key_id: string
  url: string
}

interface RendererManifest {
  server_time_ms: number
  renderer: Record<string, unknown> | null
}

/** Null when the offer is a valid `RendererOverride`. */
export function describeInvalidOverride(override: unknown): string | null {
  const { bundle_version, min_app_version, sha256, signature, key_id, url } = fieldsOf(override)
  if (!isFilledText(bundle_version)) return 'The manifest had no bundle version.'
  if (!isFilledText(min_app_version)) return 'The manifest had no minimum app version.'
  if (!/^[0-9a-f]{64}$/i.test(textOf(sha256))) return 'The manifest hash was not a sha256 digest.'
  if (!isFilledText(signature)) return 'The manifest carried no signature.'
  if (!isFilledText(key_id)) return 'The manifest named no signing key.'
  if (typeof url !== 'string') return 'The manifest carried no download URL.'
  if (!URL.canParse(url)) return 'The manifest download URL was not a URL.'
  return new URL(url).protocol === 'https:' ? null : 'The manifest download URL was not https.'
}

function isManifestEnvelope(value: unknown): value is SignedEnvelope<RendererManifest> {
  if (!isSignedEnvelope(value)) return false
  const { server_time_ms, renderer } = fieldsOf(value.payload)
  return typeof server_time_ms === 'number' && (renderer === null || isRecord(renderer))
}

export interface OfferSource {
  backend: Pick<BackendClient, 'get'>
  appVersion: string
  publicKeys: PublicKeys
}

/** Asks the backend for its signed manifest. The offer is null for a recall, and absent when nothing has changed. */
export async function fetchOffer(source: OfferSource): Promise<Outcome<{ offer?: unknown }>> {
  const answer = await source.backend.get(`/updates/renderer?app_version=${encodeURIComponent(source.appVersion)}`)
  if (answer.ok === 'not-modified') return { ok: true }
  if (!answer.ok) return refuse(answer.offline ? UPDATE_SERVICE_UNREACHABLE : answer.error.message)
  if (!isManifestEnvelope(answer.data)) return refuse('The update manifest was not in a shape we recognise.')
  const verified = verifyEnvelope(answer.data, source.publicKeys)
  if (!verified.ok) return refuse(`The update manifest signature did not verify (${verified.reason}).`)
  return { ok: true, offer: verified.payload.renderer }
}
