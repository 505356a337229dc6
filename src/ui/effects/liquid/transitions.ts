/*
 * Turns a preset name, spring constants or a fixed duration into the duration and easing of a CSS
 * transition. A spring is played ahead of time with `springStep`, and its sampled positions become
 * the points of a `linear()` easing. Where that function is unsupported, a cubic curve takes its
 * place and the simulated duration is kept. Springs with the same numbers share one cached result.
 */
import { roundTo } from '../numbers.ts'
import { springStep } from './springs.ts'

interface Spring {
  stiffness: number
  damping: number
  mass: number
}

export const presets = {
  snappy: { stiffness: 480, damping: 34, mass: 1 },
  smooth: { stiffness: 190, damping: 26, mass: 1 },
  bouncy: { stiffness: 320, damping: 17, mass: 1 },
} satisfies Record<string, Spring>

type Transition = keyof typeof presets | Partial<Spring> | { duration: number; ease?: string }

/** For a CSS transition; the duration is in milliseconds. */
interface ResolvedTransition {
  duration: number
  easing: string
}

const DT = 1 / 240
const STEPS_PER_SAMPLE = 4
/** Ends a spring without damping. */
const MAX_SAMPLES = 600
const EASE_OUT = 'cubic-bezier(0.22, 1, 0.36, 1)'
const EASE_OUT_BACK = 'cubic-bezier(0.34, 1.56, 0.64, 1)'

let linearOK: boolean | undefined

function supportsLinear(): boolean {
  linearOK ??= globalThis.CSS?.supports('transition-timing-function', 'linear(0, 1)') ?? false
  return linearOK
}

/** The spring's progress from 0 to 1 at even intervals, until it has settled. */
function simulate({ stiffness, damping, mass }: Spring) {
  const values = [0]
  let [position, velocity] = [0, 0]
  // Position alone would stop a bouncy spring as it rushes through 1, and velocity alone would
  // stop it at a turning point, or before it has started.
  while (values.length < MAX_SAMPLES && (Math.abs(1 - position) > 0.001 || Math.abs(velocity) > 0.02)) {
    for (let step = 0; step < STEPS_PER_SAMPLE; step += 1) {
      ;[position, velocity] = springStep(position, velocity, 1, stiffness / mass, damping / mass, DT)
    }
    values.push(roundTo(position, 3))
  }
  // The last sample can still be slightly off, so it is set to exactly 1. There is one interval
  // fewer than there are samples: 61 values last 60 * 4 / 240 = 1 s.
  return { values: values.with(-1, 1), seconds: (values.length - 1) * STEPS_PER_SAMPLE * DT }
}

const cache = new Map<string, ResolvedTransition>()

export function resolveTransition(transition: Transition = 'smooth', reducedMotion = false): ResolvedTransition {
  if (reducedMotion) return { duration: 0, easing: 'linear' }
  const given = typeof transition === 'string' ? presets[transition] : transition
  if ('duration' in given) return { duration: given.duration, easing: given.ease ?? EASE_OUT }

  const spring = { stiffness: 300, damping: 24, mass: 1, ...given }
  const key = [spring.stiffness, spring.damping, spring.mass, supportsLinear()].join('/')
  const cached = cache.get(key)
  if (cached) return cached

  const { values, seconds } = simulate(spring)
  // Samples have three decimals, so an overshoot below 0.0005 counts as none.
  const curve = values.some((value) => value > 1) ? EASE_OUT_BACK : EASE_OUT
  const easing = supportsLinear() ? `linear(${values.join(', ')})` : curve
  const resolved = { duration: Math.round(seconds * 1000), easing }
  cache.set(key, resolved)
  return resolved
}
