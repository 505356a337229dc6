// Written apart from the application's verification, so that a fault in either shows.
import { generateKeyPairSync, type KeyObject, sign } from 'node:crypto'

/** One pair for each test process. The launcher writes the public half into the application's folder. */
const { publicKey, privateKey } = generateKeyPairSync('ed25519')

export const PUBLIC_KEYS = { k1: publicKey.export({ type: 'spki', format: 'der' }).subarray(-32).toString('base64') }

/** JSON.stringify writes members in the order of a list of names, at every depth. */
function sortedJson(value: unknown): string {
  const names = new Set<string>()
  JSON.stringify(value, (name, member) => {
    names.add(name)
    return member
  })
  return JSON.stringify(value, [...names].sort())
}

export const signText = (text: string, key: KeyObject = privateKey) =>
  sign(null, Buffer.from(text), key).toString('base64')

export const signEnvelope = <Payload>(payload: Payload, key?: KeyObject) => ({
  alg: 'ed25519',
  key_id: 'k1',
  signature: signText(sortedJson(payload), key),
  payload,
})
