import { clamp } from '../../../shared/numbers.ts'
import { createBlobMotion } from './blob.ts'
import { measureRadius } from './geometry.ts'
import type { MoveSettings } from './settings.ts'

interface Registration {
  target: HTMLElement
  blob: SVGRectElement
  moveOpts: MoveSettings
}

interface Item {
  target: HTMLElement
  motion: ReturnType<typeof createBlobMotion>
  /** The corner radius as a fraction of the width, so that it follows a scaled target. */
  radiusShare: number
  resizes: ResizeObserver
}

const CLEAN_FRAMES_BEFORE_SLEEP = 30
const POLL_MS = 300

const radiusShareOf = (target: HTMLElement) =>
  measureRadius(target, target.offsetWidth, target.offsetHeight)[0] / (target.offsetWidth || 1)

const isOwnWrite = ({ target }: MutationRecord) => target instanceof Element && target.closest('[data-gooey-svg]')

/** Keeps the blobs of one group on their targets. It asks for animation frames only while something moves. */
export class ObserveEngine {
  readonly #getGroup: () => HTMLElement | null
  readonly #items = new Set<Item>()
  /** The pending frame, while the engine is awake. */
  #raf: number | undefined
  /** Frames in a row in which nothing moved. */
  #clean = 0
  #lastNow: number | undefined
  #removeSources: (() => void) | undefined

  constructor(getGroup: () => HTMLElement | null) {
    this.#getGroup = getGroup
  }

  /** Draws the blob at once, so that it is there at the first paint. Returns the function that removes the item. */
  add({ target, blob, moveOpts }: Registration): () => void {
    const item: Item = {
      target,
      motion: createBlobMotion(blob, moveOpts),
      radiusShare: radiusShareOf(target),
      resizes: new ResizeObserver(() => {
        item.radiusShare = radiusShareOf(target)
        this.wake()
      }),
    }
    item.resizes.observe(target)
    this.#items.add(item)
    this.#ensureSources()
    this.#measureAll()
    this.wake()

    return () => {
      item.resizes.disconnect()
      this.#items.delete(item)
      item.motion.remove()
    }
  }

  readonly wake = () => {
    this.#clean = 0
    if (this.#items.size > 0) this.#raf ??= requestAnimationFrame(this.#loop)
  }

  /** A later `add` starts the engine again. */
  dispose() {
    if (this.#raf !== undefined) cancelAnimationFrame(this.#raf)
    this.#sleep()
    this.#removeSources?.()
    this.#removeSources = undefined
    for (const { resizes } of this.#items) resizes.disconnect()
    this.#items.clear()
  }

  #sleep() {
    this.#raf = undefined
    this.#lastNow = undefined
  }

  readonly #loop = (now: number) => {
    const dt = this.#lastNow === undefined ? undefined : clamp((now - this.#lastNow) / 1000, 1 / 240, 0.25)
    this.#lastNow = now
    this.#clean = this.#measureAll(dt) ? 0 : this.#clean + 1
    if (this.#items.size === 0 || this.#clean > CLEAN_FRAMES_BEFORE_SLEEP) this.#sleep()
    else this.#raf = requestAnimationFrame(this.#loop)
  }

  /** Returns whether anything still moves. All boxes are read before any blob is written, to lay out only once. */
  #measureAll(dt = 1 / 60): boolean {
    const group = this.#getGroup()
    if (!group) return false
    const { left, top, width } = group.getBoundingClientRect()
    // A menu grows as it opens. Blobs are drawn inside the group, and so in its own unscaled pixels.
    const scale = Math.abs(width - group.offsetWidth) < 1 ? 1 : width / group.offsetWidth || 1
    return [...this.#items]
      .map((item) => ({ item, rect: item.target.getBoundingClientRect() }))
      .map(({ item, rect }) => {
        const [x, y] = [(rect.left - left) / scale, (rect.top - top) / scale]
        const box = { x, y, w: rect.width / scale, h: rect.height / scale }
        return item.motion.writeBlob(box, item.radiusShare * box.w, dt)
      })
      .includes(true)
  }

  #ensureSources() {
    const group = this.#getGroup()
    if (!group || this.#removeSources) return

    const mutations = new MutationObserver((records) => {
      if (!records.every(isOwnWrite)) this.wake()
    })
    mutations.observe(group, { attributeFilter: ['style', 'class'], childList: true, subtree: true })

    const listeners = new AbortController()
    const options = { capture: true, passive: true, signal: listeners.signal }
    for (const type of ['transitionrun', 'animationstart', 'pointerdown'])
      group.addEventListener(type, this.wake, options)
    window.addEventListener('scroll', this.wake, options)

    // A layout change elsewhere can move a target without any event.
    const poll = setInterval(() => {
      if (this.#raf === undefined && this.#measureAll()) this.wake()
    }, POLL_MS)

    this.#removeSources = () => {
      mutations.disconnect()
      listeners.abort()
      clearInterval(poll)
    }
  }
}
