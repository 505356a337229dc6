import { clamp } from '../../../shared/numbers.ts'
import { agentFn, tesselyn } from '../../base/bridges.ts'
import { createStore, useStore } from '../../base/store.ts'

/** What the cards of a sound show of its preview. */
export interface SoundView {
  /** 0 when no sound is meant. */
  assetId: number
  status: 'idle' | 'loading' | 'playing' | 'error'
  /** In seconds, as is the length, which is 0 until it is known. */
  position: number
  length: number
  error?: string
}

interface Clip {
  url: string
  length: number
}

const URL_CACHE_MAX = 6

const idle = (assetId = 0): SoundView => ({ assetId, status: 'idle', position: 0, length: 0 })

function wavUrl(base64: string): string {
  const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))
  return URL.createObjectURL(new Blob([bytes], { type: 'audio/wav' }))
}

/** Plays previews of sounds, one at a time in the whole page. */
export function createSoundPreview(openAudio = (url: string) => new Audio(url)) {
  const view = createStore(idle())
  const clips = new Map<number, Clip>()
  let audio: HTMLAudioElement | undefined
  /** Counts starts and stops, so that a sound which loads after a later one is dropped. */
  let turn = 0

  function letGo() {
    if (!audio) return
    audio.onended = audio.ontimeupdate = audio.onerror = null
    audio.pause()
    audio.removeAttribute('src')
    audio.load()
    audio = undefined
  }

  function keep(assetId: number, clip: Clip) {
    clips.delete(assetId)
    clips.set(assetId, clip)
    const [oldest] = clips
    if (clips.size <= URL_CACHE_MAX || !oldest) return
    URL.revokeObjectURL(oldest[1].url)
    clips.delete(oldest[0])
  }

  async function load(assetId: number, isCurrent: () => boolean): Promise<Clip | undefined> {
    const kept = clips.get(assetId)
    if (kept) return kept
    const answer = await agentFn(tesselyn(), 'loadAudioClip')?.(assetId)
    if (!answer || !isCurrent()) return undefined
    if (!answer.ok) {
      view.set({ ...idle(assetId), status: 'error', error: answer.error })
      return undefined
    }
    const clip = { url: wavUrl(answer.wavBase64), length: answer.length }
    keep(assetId, clip)
    return clip
  }

  function play(assetId: number, { url, length }: Clip, isCurrent: () => boolean) {
    const own = openAudio(url)
    audio = own
    const show = () => isCurrent() && view.set({ assetId, status: 'playing', position: own.currentTime, length })
    const fail = () => {
      if (!isCurrent()) return
      letGo()
      view.set({ ...idle(assetId), status: 'error', error: 'Could not play this sound.' })
    }
    own.ontimeupdate = show
    own.onended = stopAudio
    own.onerror = fail
    own.play().then(show, fail)
  }

  function stopAudio() {
    turn++
    letGo()
    if (view.get().status !== 'idle') view.set(idle())
  }

  return {
    view,
    stopAudio,

    /** Starts the sound's preview, or stops it. */
    async toggleAudio(assetId: number): Promise<void> {
      if (!agentFn(tesselyn(), 'loadAudioClip')) return
      const { assetId: shownId, status } = view.get()
      if (shownId === assetId && (status === 'loading' || status === 'playing')) return stopAudio()
      letGo()
      const own = ++turn
      const isCurrent = () => own === turn
      view.set({ ...idle(assetId), status: 'loading' })
      try {
        const clip = await load(assetId, isCurrent)
        if (clip && isCurrent()) play(assetId, clip, isCurrent)
      } catch (cause) {
        console.warn('[sounds] clip not read', { assetId, cause })
        if (isCurrent()) view.set({ ...idle(assetId), status: 'error', error: 'Could not load this sound.' })
      }
    },

    seekAudio(assetId: number, seconds: number) {
      const now = view.get()
      if (!audio || now.assetId !== assetId || now.length <= 0) return
      const position = clamp(seconds, 0, now.length)
      audio.currentTime = position
      view.set({ ...now, position })
    },
  }
}

const preview = createSoundPreview()
export const { toggleAudio, stopAudio, seekAudio } = preview

/** The preview as far as it is about this sound. */
export const useAudioView = (assetId: number): SoundView =>
  useStore(preview.view, (now) => (now.assetId === assetId ? now : undefined)) ?? idle(assetId)
