import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { AudioClip } from '../../../shared/assets.ts'
import { createSoundPreview } from './sound-preview.ts'

/** As far as the preview uses one. */
class Sound {
  currentTime = 0
  isPlaying = false
  ontimeupdate?: () => void
  onended?: () => void
  onerror?: () => void
  constructor(readonly url: string) {}
  async play() {
    this.isPlaying = true
  }
  pause() {
    this.isPlaying = false
  }
  removeAttribute() {}
  load() {}
}

const clip = (assetId: number): AudioClip => ({
  ok: true,
  assetId,
  wavBase64: 'UklGRg==',
  length: 4,
  fullLength: 9,
  sampleRate: 8000,
})

const loadAudioClip = vi.fn<(assetId: number) => Promise<AudioClip>>()
let sounds: Sound[]
let preview: ReturnType<typeof createSoundPreview>
const status = () => {
  const { assetId, status, error = '' } = preview.view.get()
  return [assetId, status, error].filter(Boolean).join(' ')
}
const playing = () => sounds.filter(({ isPlaying }) => isPlaying).length

beforeEach(() => {
  sounds = []
  loadAudioClip.mockReset().mockImplementation(async (assetId) => clip(assetId))
  vi.stubGlobal('window', { tesselyn: { loadAudioClip } as Partial<Tesselyn> })
  preview = createSoundPreview((url) => {
    const sound = new Sound(url)
    sounds.push(sound)
    return sound as unknown as HTMLAudioElement
  })
})
afterEach(() => vi.unstubAllGlobals())

test('one sound plays at a time, and a second press stops it', async () => {
  await preview.toggleAudio(1)
  await vi.waitFor(() => expect(status()).toBe('1 playing'))
  await preview.toggleAudio(2)
  await vi.waitFor(() => expect(status()).toBe('2 playing'))
  expect(playing()).toBe(1)
  preview.seekAudio(2, 99)
  expect(preview.view.get()).toMatchObject({ position: 4, length: 4 })
  await preview.toggleAudio(2)
  expect([status(), playing()]).toEqual(['idle', 0])
})

test('a clip that comes after the stop is dropped', async () => {
  let arrive = (_: AudioClip) => {}
  loadAudioClip.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  const loading = preview.toggleAudio(1)
  expect(status()).toBe('1 loading')
  await preview.toggleAudio(1)
  arrive(clip(1))
  await loading
  expect([status(), sounds]).toEqual(['idle', []])
  await preview.toggleAudio(1)
  expect(loadAudioClip).toHaveBeenCalledTimes(2)
})

test('the last six clips are kept, in the order in which they were loaded', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  for (const id of [1, 2, 3, 4, 5, 6, 1, 7]) await preview.toggleAudio(id)
  expect(revoke.mock.calls).toEqual([[sounds[0]?.url]])
  await preview.toggleAudio(2)
  expect(loadAudioClip).toHaveBeenCalledTimes(7)
  await preview.toggleAudio(1)
  expect(loadAudioClip).toHaveBeenCalledTimes(8)
})

test.each<[string, () => void, string]>([
  [
    'cannot be read',
    () => loadAudioClip.mockResolvedValueOnce({ ok: false, assetId: 1, error: 'Stop Play to hear sounds.' }),
    '1 error Stop Play to hear sounds.',
  ],
  ['does not come', () => loadAudioClip.mockRejectedValueOnce(new Error('gone')), '1 error Could not load this sound.'],
  [
    'is broken',
    () => loadAudioClip.mockResolvedValueOnce({ ...clip(1), wavBase64: '*' } as AudioClip),
    '1 error Could not load this sound.',
  ],
])('a sound that %s says so', async (_, prepare, shown) => {
  prepare()
  await preview.toggleAudio(1)
  expect(status()).toBe(shown)
})

test('a sound that breaks off says so, and one that ends leaves nothing', async () => {
  await preview.toggleAudio(1)
  sounds[0]?.onerror?.()
  expect(status()).toBe('1 error Could not play this sound.')
  await preview.toggleAudio(1)
  await vi.waitFor(() => expect(status()).toBe('1 playing'))
  sounds[1]?.onended?.()
  expect(status()).toBe('idle')
})
