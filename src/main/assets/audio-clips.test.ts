import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { noFaults } from '../../../stand-ins/studio/faults.ts'
import type { AudioClip } from '../../shared/assets.ts'
import { scriptedStudio } from '../studio/scripted-studio-fixture.ts'
import { openTestPlace } from '../studio/studio-fixture.ts'
import { createAudioClips } from './audio-clips.ts'

let place: Awaited<ReturnType<typeof openTestPlace>>

beforeAll(async () => {
  place = await openTestPlace({ isClockStopped: true })
})
beforeEach(() => {
  Object.assign(place.studio.faults, noFaults())
  place.studio.requests.length = 0
})
afterAll(() => place.close())

const leftInStudio = () => place.studio.run('return #game.SoundService:GetChildren()')

/** The stand-in's sounds are tones: the id decides their pitch and their length. */
function expectTone(clip: AudioClip, assetId: number, seconds: number, sampleRate: number) {
  expect(clip).toMatchObject({ ok: true, assetId, length: seconds, fullLength: seconds, sampleRate })
  const wav = Buffer.from(clip.ok ? clip.wavBase64 : '', 'base64')
  const header = [wav.toString('latin1', 8, 16), wav.readUInt32LE(4), wav.readUInt32LE(24), wav.readUInt32LE(40)]
  expect(header).toEqual(['WAVEfmt ', wav.length - 8, sampleRate, wav.length - 44])
  let worst = 0
  for (let sample = 0; sample < seconds * sampleRate; sample += 1) {
    const expected = Math.sin((sample / sampleRate) * (220 + (assetId % 440)) * 2 * Math.PI) * 0.6
    worst = Math.max(worst, Math.abs(wav.readInt16LE(44 + sample * 2) / 32767 - expected))
  }
  expect(worst).toBeLessThan(0.01)
}

test.each([false, true])(
  'sounds asked for together each get their own samples (strings quoted: %s)',
  async (quoted) => {
    place.studio.faults.quotedStrings = quoted
    const load = createAudioClips()
    const [short, long, again] = await Promise.all([
      load(place.client, 2),
      load(place.client, 12),
      load(place.client, 2),
    ])
    expectTone(short, 2, 3, 16_000)
    expectTone(long, 12, 13, 8_000)
    expect(again).toBe(short)
    expect(await leftInStudio()).toBe('0')
    expect(await load(undefined, 2)).toBe(short)
  },
)

test('a sound that does not load leaves nothing behind', async () => {
  const loading = createAudioClips()(place.client, 10)
  await expect.poll(leftInStudio).toBe('1')
  await place.studio.advance(8_100)
  expect(await loading).toEqual({ ok: false, assetId: 10, error: 'could not load this sound' })
  expect(await leftInStudio()).toBe('0')
})

test.each([
  [{ refuses: 'The Edit DataModel is not available' }, 'Stop Play mode in Studio to preview sounds.'],
  [{ refuses: 'out of memory' }, 'Studio could not read this sound.'],
  [{ answers: 'nil' }, 'Studio did not answer the audio preview.'],
  [{ answers: '@@ORVANE_CLIP OK soon' }, 'Unreadable audio preview answer.'],
  [{ answers: '@@ORVANE_CLIP OK 0.0000' }, 'This sound is empty.'],
  [{ answers: '@@ORVANE_CLIP OK 1.0000' }, 'preview closed'],
])('after %j the user reads why, and can try again', async (fault, error) => {
  const load = createAudioClips()
  place.studio.faults.tools.execute_luau = { ...fault, times: 1 }
  expect(await load(place.client, 1)).toEqual({ ok: false, assetId: 1, error })
  expect(await load(place.client, 1)).toMatchObject({ ok: true })
})

test('a long sound is cut, and the cache keeps the eight that were played last', async () => {
  const reads: string[] = []
  const studio = await scriptedStudio((_, { code }) => {
    if (!String(code).includes('GetWaveformAsync')) return '@@ORVANE_CLIP OK 60.0000'
    reads.push(String(code))
    return '@@ORVANE_CLIP DATA 1 AAA='
  })
  const load = createAudioClips()
  expect(await load(studio, 1)).toMatchObject({ fullLength: 60 })
  expect(reads).toHaveLength(11)
  for (const id of [2, 3, 4, 5, 6, 7, 8, 1, 9]) await load(studio, id)
  expect(await load(undefined, 1)).toMatchObject({ ok: true })
  expect(await load(undefined, 2)).toEqual({ ok: false, assetId: 2, error: 'Studio is not connected.' })
  expect(await load(studio, 1.5)).toEqual({ ok: false, assetId: 0, error: 'Missing asset id.' })
})
