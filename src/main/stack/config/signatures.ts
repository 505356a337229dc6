import { createPublicKey, type KeyObject, verify } from 'node:crypto'
import { isRecord } from '../../../shared/outside-data.ts'

/** Raw Ed25519 public keys in base64, by key id. */
export type PublicKeys = Readonly<Record<string, string>>

export interface SignedEnvelope<Payload = unknown> {
  alg: string
  key_id: string
  /** In base64, over the payload's canonical JSON. */
  signature: string
  payload: Payload
}

export type VerifyFailure =
  'no-key-for-id' | 'unsupported-alg' | 'malformed-key' | 'malformed-signature' | 'bad-signature'
export type VerifyResult<Payload> = { ok: true; payload: Payload } | { ok: false; reason: VerifyFailure }

const KEY_BYTES = 32
const SIGNATURE_BYTES = 64
const ED25519_SPKI_HEADER = Buffer.from('302a300506032b6570032100', 'hex')

/**
 * Compact JSON with every object's members in the order of their names. It is written directly: a sorted copy of an
 * object would put "9" before "10" and lose a member named "__proto__".
 */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null'
  const names = Object.keys(value).filter((name) => value[name] !== undefined)
  const members = names.sort().map((name) => `${JSON.stringify(name)}:${canonicalJson(value[name])}`)
  return `{${members.join(',')}}`
}

export function publicKeyFromRaw(base64Key: string): KeyObject | null {
  const raw = Buffer.from(base64Key, 'base64')
  if (raw.length !== KEY_BYTES) return null
  try {
    return createPublicKey({ key: Buffer.concat([ED25519_SPKI_HEADER, raw]), format: 'der', type: 'spki' })
  } catch {
    return null
  }
}

export function verifyDetached(
  message: string,
  signatureBase64: string,
  keyId: string,
  keys: PublicKeys,
): VerifyResult<string> {
  if (!Object.hasOwn(keys, keyId)) return { ok: false, reason: 'no-key-for-id' }
  const key = publicKeyFromRaw(keys[keyId] ?? '')
  if (!key) return { ok: false, reason: 'malformed-key' }
  const signature = Buffer.from(signatureBase64, 'base64')
  if (signature.length !== SIGNATURE_BYTES) return { ok: false, reason: 'malformed-signature' }
  if (!verify(null, Buffer.from(message), key, signature)) return { ok: false, reason: 'bad-signature' }
  return { ok: true, payload: message }
}

/** Whether the value has the form of an envelope, whatever its payload. */
export const isSignedEnvelope = (value: unknown): value is SignedEnvelope =>
  isRecord(value) && [value.alg, value.key_id, value.signature].every((field) => typeof field === 'string')

export function verifyEnvelope<Payload>(
  { alg, key_id, signature, payload }: SignedEnvelope<Payload>,
  keys: PublicKeys,
): VerifyResult<Payload> {
  if (alg !== 'ed25519') return { ok: false, reason: 'unsupported-alg' }
  const result = verifyDetached(canonicalJson(payload), signature, key_id, keys)
  return result.ok ? { ok: true, payload } : result
}
