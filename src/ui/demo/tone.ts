/*
 * Synthesises a six-second tone and serves it as a base64 WAV clip for whatever asset is asked
 * for. The samples are computed, wrapped in a WAV header and encoded on the first call, then
 * reused.
 */
import type { AudioClip } from '../../shared/assets.ts'

const SECONDS = 6
const SAMPLE_RATE = 16_000
const HEADER_BYTES = 44

let wavBase64: string | undefined

/** A tone that rises and falls, in place of every sound of the Creator Store. */
export function toneClip(assetId: number): AudioClip {
  // The cache ignores `assetId`, as the sound is the same for each.
  wavBase64 ??= base64Of(wavOf(samples()))
  return { ok: true, assetId, wavBase64, length: SECONDS, fullLength: SECONDS, sampleRate: SAMPLE_RATE }
}

function samples(): number[] {
  return Array.from({ length: SECONDS * SAMPLE_RATE }, (_, index) => {
    const t = index / SAMPLE_RATE
    const hertz = 330 + 110 * Math.sin(2 * t)
    // Ramps the volume over the first and last 0.125 s, since 8 × 0.125 = 1; an abrupt edge would
    // click.
    const fade = Math.min(1, 8 * t, 8 * (SECONDS - t))
    return Math.round(9000 * fade * Math.sin(2 * Math.PI * hertz * t))
  })
}

/** One channel of 16-bit samples. */
function wavOf(sound: readonly number[]): Uint8Array {
  const dataBytes = sound.length * 2
  const view = new DataView(new ArrayBuffer(HEADER_BYTES + dataBytes))
  const write = (offset: number, text: string) => {
    for (const [i, letter] of [...text].entries()) view.setUint8(offset + i, letter.charCodeAt(0))
  }
  write(0, 'RIFF')
  // RIFF counts the bytes after this field: 36 + 192,000 = 192,036. `true` selects the
  // little-endian order that WAV requires.
  view.setUint32(4, HEADER_BYTES - 8 + dataBytes, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, SAMPLE_RATE, true)
  view.setUint32(28, SAMPLE_RATE * 2, true)
  view.setUint16(32, 2, true)
  view.setUint16(34, 16, true)
  write(36, 'data')
  view.setUint32(40, dataBytes, true)
  for (const [i, sample] of sound.entries()) view.setInt16(HEADER_BYTES + i * 2, sample, true)
  return new Uint8Array(view.buffer)
}

/**
 * `btoa` takes one character per byte, with codes up to 255.
 */
const base64Of = (bytes: Uint8Array) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
