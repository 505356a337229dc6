import type { AudioClip } from '../../shared/assets.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { createQueue } from '../../shared/queue.ts'
import { createBoundedCache } from '../bounded-cache.ts'
import type { StudioLink } from '../studio/client.ts'
import { readableModel } from '../studio/data-model.ts'
import { markerBody } from '../studio/luau.ts'
import type { StudioResult } from '../studio/result.ts'
import { buildChunkCode, buildOpenCode, CLIP_MARKER, CLOSE_CODE, LOAD_TIMEOUT_S } from './audio-luau.ts'

const OPEN_TIMEOUT_S = LOAD_TIMEOUT_S + 6
const READ_TIMEOUT_S = 30
/** These two keep a reply of Studio at about 87 KB. */
const WINDOW_SAMPLES = 8192
const WINDOWS_PER_CALL = 4
const MAX_CLIP_SECONDS = 45
const SHORT_CLIP_SECONDS = 12
const RATE_SHORT = 16_000
const RATE_LONG = 8_000
const CACHE_MAX = 8

const OPEN_OUTPUT = /^OK ([\d.]+)$/
const CHUNK_OUTPUT = /^DATA \d+ ([A-Za-z0-9+/=]*)$/
const EMPTY_SOUND = 'This sound is empty.'

type RunLuau = (code: string, timeoutS?: number) => Promise<StudioResult>

/** Runs a chunk and gives the value that `output` captures in its answer. Errors are worded for the user. */
async function exec(
  runLuau: RunLuau,
  code: string,
  timeoutS: number,
  output: RegExp,
): Promise<Outcome<{ value: string }>> {
  const reply = await runLuau(code, timeoutS)
  if (!reply.ok) {
    const isPlaying = /play|datamodel|edit/i.test(reply.error)
    return refuse(isPlaying ? 'Stop Play mode in Studio to preview sounds.' : 'Studio could not read this sound.')
  }
  const body = markerBody(reply.text, CLIP_MARKER)
  if (body === undefined) return refuse('Studio did not answer the audio preview.')
  if (body.startsWith('ERR ')) return refuse(body.slice('ERR '.length))
  const value = body.match(output)?.[1]
  return value === undefined ? refuse('Unreadable audio preview answer.') : { ok: true, value }
}

/** Mono, 16 bits a sample. */
function wavFromPcm16(pcm: Buffer, sampleRate: number): Buffer {
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + pcm.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(sampleRate, 24)
  header.writeUInt32LE(sampleRate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(pcm.length, 40)
  return Buffer.concat([header, pcm])
}

/** Reads the sound that is open in Studio. */
async function readClip(runLuau: RunLuau, fullLength: number) {
  if (!(fullLength > 0)) return refuse(EMPTY_SOUND)
  const sampleRate = fullLength <= SHORT_CLIP_SECONDS ? RATE_SHORT : RATE_LONG
  const endSeconds = Math.min(fullLength, MAX_CLIP_SECONDS)
  const windowSeconds = WINDOW_SAMPLES / sampleRate
  const windowCount = Math.ceil(endSeconds / windowSeconds)

  const pieces: Buffer[] = []
  // A length that is a whole number of windows may round up to one more, which holds nothing.
  for (let first = 0; first < windowCount && first * windowSeconds < endSeconds; first += WINDOWS_PER_CALL) {
    const windows = Math.min(WINDOWS_PER_CALL, windowCount - first)
    const code = buildChunkCode({ firstWindow: first, windows, windowSeconds, samples: WINDOW_SAMPLES, endSeconds })
    const read = await exec(runLuau, code, READ_TIMEOUT_S, CHUNK_OUTPUT)
    if (!read.ok) return read
    pieces.push(Buffer.from(read.value, 'base64'))
  }
  const pcm = Buffer.concat(pieces)
  if (pcm.length < 2) return refuse(EMPTY_SOUND)
  const wavBase64 = wavFromPcm16(pcm, sampleRate).toString('base64')
  return { ok: true as const, wavBase64, length: pcm.length / 2 / sampleRate, fullLength, sampleRate }
}

async function fetchClip(studio: StudioLink, assetId: number): Promise<AudioClip> {
  // The sound is opened, read and closed in the same copy of the place, also when Play starts or ends meanwhile.
  const datamodel_type = await readableModel(studio)
  const runLuau: RunLuau = (code, timeoutS) =>
    studio.call('execute_luau', { code, datamodel_type }, timeoutS ? { timeout: timeoutS * 1000 } : undefined)
  const opened = await exec(runLuau, buildOpenCode(assetId), OPEN_TIMEOUT_S, OPEN_OUTPUT)
  if (!opened.ok) return { ...opened, assetId }
  const clip = await readClip(runLuau, Number(opened.value))
  await runLuau(CLOSE_CODE)
  return { ...clip, assetId }
}

/** Previews of the store's sounds, for the asset cards in the chat. */
export function createAudioClips() {
  const cache = createBoundedCache<number, AudioClip>({ maxEntries: CACHE_MAX, evicts: 'least-used' })
  const loading = new Map<number, Promise<AudioClip>>()
  // A place has one folder for previews: a second load would replace the sound that the first is still reading.
  const inTurn = createQueue()

  return async function loadAudioClip(studio: StudioLink | undefined, assetId: number): Promise<AudioClip> {
    if (!Number.isSafeInteger(assetId) || assetId <= 0) return { ...refuse('Missing asset id.'), assetId: 0 }
    const cached = cache.get(assetId)
    if (cached) return cached
    if (!studio) return { ...refuse('Studio is not connected.'), assetId }

    const load =
      loading.get(assetId) ??
      inTurn(async () => {
        const clip = await fetchClip(studio, assetId)
        if (clip.ok) cache.set(assetId, clip)
        return clip
      }).finally(() => loading.delete(assetId))
    loading.set(assetId, load)
    return load
  }
}
