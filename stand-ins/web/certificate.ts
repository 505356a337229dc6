// Node can read certificates but not write one, and a private key does not belong in the repository.
import { generateKeyPairSync, sign, X509Certificate } from 'node:crypto'

const DAY_MS = 86_400_000
const TAG = { boolean: 1, integer: 2, bits: 3, octets: 4, oid: 6, utf8: 12, time: 23, sequence: 48, set: 49 }
const FIELD = { version: 0xa0, extensions: 0xa3, dnsName: 0x82 }
const OID = { ecdsaSha256: '2a8648ce3d040302', commonName: '550403', altName: '551d11', basicConstraints: '551d13' }

/** One element in DER encoding: tag, length, content. */
function der(tag: number, ...parts: (Buffer | number[])[]): Buffer {
  const content = Buffer.concat(parts.map((part) => Buffer.from(part)))
  const size = content.length
  const length = size < 0x80 ? [size] : size < 0x100 ? [0x81, size] : [0x82, size >> 8, size & 0xff]
  return Buffer.concat([Buffer.from([tag, ...length]), content])
}

const sequence = (...parts: Buffer[]) => der(TAG.sequence, ...parts)
const oid = (hex: string) => der(TAG.oid, Buffer.from(hex, 'hex'))
const time = (ms: number) =>
  der(TAG.time, Buffer.from(`${new Date(ms).toISOString().replace(/\D/g, '').slice(2, 14)}Z`))

/** A self-signed certificate for one host and its key, both as PEM, valid from yesterday until tomorrow. */
export function createCertificate(host: string): { cert: string; key: string } {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const algorithm = sequence(oid(OID.ecdsaSha256))
  const name = sequence(der(TAG.set, sequence(oid(OID.commonName), der(TAG.utf8, Buffer.from(host)))))
  const extensions = sequence(
    sequence(oid(OID.altName), der(TAG.octets, sequence(der(FIELD.dnsName, Buffer.from(host))))),
    sequence(oid(OID.basicConstraints), der(TAG.octets, sequence(der(TAG.boolean, [0xff])))),
  )
  const signed = sequence(
    der(FIELD.version, der(TAG.integer, [2])),
    der(TAG.integer, [1]),
    algorithm,
    name,
    sequence(time(Date.now() - DAY_MS), time(Date.now() + DAY_MS)),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    der(FIELD.extensions, extensions),
  )
  const certificate = sequence(signed, algorithm, der(TAG.bits, [0], sign('sha256', signed, privateKey)))
  return {
    cert: new X509Certificate(certificate).toString(),
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
  }
}
