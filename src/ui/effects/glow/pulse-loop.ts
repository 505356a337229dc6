import { createFrameLoop } from '../frame-loop.ts'
import { frac, lerp, TAU } from '../numbers.ts'

/** Swings a custom property from `a` to `b` and back. Times are in seconds. */
export interface PulseOscillator {
  prop: string
  a: number
  b: number
  period: number
  delay: number
  unit: 'px' | ''
}

export interface PulseDriverConfig {
  oscillators: PulseOscillator[]
  /** Turns through `range` degrees when continuous, and otherwise swings that far to both sides. */
  hue?: { prop: string; range: number; period: number; continuous: boolean }
}

/** Thirty ticks a second, with 2 ms of slack for a frame that comes early. */
const FRAME_INTERVAL = 1000 / 30 - 2

/** 0 at every whole phase and 1 at every half phase. */
const pingPong = (phase: number) => (1 - Math.cos(TAU * phase)) / 2

interface PulseInstance {
  element: HTMLElement
  config: PulseDriverConfig
}

const instances = new Set<PulseInstance>()

const loop = createFrameLoop(FRAME_INTERVAL, (nowMs) => {
  const t = nowMs / 1000
  for (const { element, config } of instances) {
    for (const { prop, a, b, period, delay, unit } of config.oscillators) {
      const value = lerp(a, b, pingPong((t - delay) / period))
      element.style.setProperty(prop, value.toFixed(unit ? 2 : 4) + unit)
    }
    if (!config.hue) continue
    const { prop, range, period, continuous } = config.hue
    const degrees = continuous ? frac(t / period) * range : lerp(-range, range, pingPong(t / period))
    element.style.setProperty(prop, `${degrees.toFixed(2)}deg`)
  }
})

// Most of the time the user works in Studio, and a glow that breathes behind it costs a blur for every tick.
let isWindowInBackground = !document.hasFocus()
window.addEventListener('blur', () => {
  isWindowInBackground = true
  loop.stop()
})
window.addEventListener('focus', () => {
  isWindowInBackground = false
  if (instances.size > 0) loop.start()
})

/** One loop serves all breathing glows, and runs only while there is one. Returns the function that unregisters. */
export function registerPulseInstance(element: HTMLElement, config: PulseDriverConfig): () => void {
  const instance = { element, config }
  instances.add(instance)
  if (!isWindowInBackground) loop.start()
  return () => {
    instances.delete(instance)
    if (instances.size === 0) loop.stop()
  }
}
