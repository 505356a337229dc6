/*
 * Turns a look, a theme and a duration into the list of custom properties that the pulse loop
 * animates. `pulseParams` picks the amplitudes and stretches the periods, and
 * `pulseOscillatorDefs` spreads them over three regions, four corners and one common height. The
 * style sheets call the same two functions to register the properties, so both sides must get the
 * same id for the names to meet. Nothing here keeps state or touches the page.
 */
import type { Theme } from '../../base/appearance.ts'
import type { PulseSize } from './presets.ts'
import type { PulseDriverConfig, PulseOscillator } from './pulse-loop.ts'

interface PulseParams {
  /** Swing of the spots' size. */
  sp: number
  /** Drift, in pixels. */
  dr: number
  /** Dip of the corners' opacity. */
  op: number
  /** Swing of the height of all spots. */
  gh: number
  /** Periods in seconds: of drift and opacity, of size, and of the height of all spots. */
  bs: number
  ss: number
  ghs: number
}

/**
 * Equals the preset duration of both pulse looks, so by default the periods below apply unchanged.
 */
const BASE_DURATION = 2.3

const PARAMS: Record<PulseSize, Record<Theme, PulseParams>> = {
  'pulse-outside': {
    dark: { sp: 0.28, dr: 14, op: 0.46, gh: 0.16, bs: 2.3, ss: 6.4, ghs: 2.4 },
    light: { sp: 0.36, dr: 19, op: 0, gh: 0.58, bs: 3.7, ss: 4.6, ghs: 3.8 },
  },
  'pulse-inner': {
    dark: { sp: 0.28, dr: 14, op: 0.48, gh: 0.25, bs: 2.3, ss: 6.4, ghs: 2.4 },
    light: { sp: 0.28, dr: 14, op: 0.45, gh: 0.25, bs: 2.3, ss: 6.4, ghs: 2.4 },
  },
}

/**
 * Only the periods follow the duration; the amplitudes stay. A duration of 4.6 doubles the pace,
 * so a `bs` of 2.3 becomes 4.6 and an `ss` of 6.4 becomes 12.8. It must be above zero, because the
 * loop divides by the periods.
 */
export function pulseParams(size: PulseSize, theme: Theme, duration: number): PulseParams {
  const params = PARAMS[size][theme]
  const pace = duration / BASE_DURATION
  return { ...params, bs: params.bs * pace, ss: params.ss * pace, ghs: params.ghs * pace }
}

/** The periods share no short common multiple, so the glow never visibly repeats itself. */
export function pulseOscillatorDefs(id: string, { sp, dr, op, gh, bs, ss, ghs }: PulseParams): PulseOscillator[] {
  // The value is `a` at the start of a period and `b` halfway through. `a` may be the larger one,
  // which makes the property shrink first.
  const factor = (name: string, a: number, b: number, period: number, delay = 0): PulseOscillator => ({
    prop: `--${name}-${id}`,
    a,
    b,
    period,
    delay,
    unit: '',
  })
  // `a` and `b` are multiples of the drift: with a `dr` of 14, `bx1` swings from -14px to 12.6px.
  const drift = (name: string, a: number, b: number, period: number): PulseOscillator => ({
    ...factor(name, a * dr, b * dr, period),
    unit: 'px',
  })
  // Within a region, `bx` and `by` share one period, so its spots glide to and fro along a
  // straight line. Width and height have different periods, so their shape keeps changing. The
  // delays keep the corners from dimming together.
  return [
    factor('bw1', 1 - sp, 1 + 1.1 * sp, 0.9 * ss),
    factor('bh1', 1 + 0.9 * sp, 1 - 0.85 * sp, 1.26 * ss),
    drift('bx1', -1, 0.9, 1.6 * bs),
    drift('by1', 0.55, -0.7, 1.6 * bs),
    factor('bw2', 1 + sp, 1 - 0.85 * sp, 1.1 * ss),
    factor('bh2', 1 - 0.8 * sp, 1 + 1.05 * sp, 0.81 * ss),
    drift('bx2', 0.8, -0.9, 1.88 * bs),
    drift('by2', -1, 0.65, 1.88 * bs),
    factor('bw3', 1 - 0.6 * sp, 1 + 1.15 * sp, 0.98 * ss),
    factor('bh3', 1 + 0.75 * sp, 1 - sp, 1.4 * ss),
    drift('bx3', -0.6, 1, 1.45 * bs),
    drift('by3', -0.85, 0.45, 1.45 * bs),
    factor('bgh', 1 - gh, 1 + gh, ghs),
    factor('bop-tl', 1 - op, 1, bs),
    factor('bop-tr', 1 - op, 1, 1.32 * bs, 0.28 * bs),
    factor('bop-bl', 1 - op, 1, 0.84 * bs, 0.55 * bs),
    factor('bop-br', 1 - op, 1, 1.58 * bs, 0.83 * bs),
  ]
}

export function getPulseDriverConfig(
  size: PulseSize,
  theme: Theme,
  duration: number,
  staticColors: boolean,
  id: string,
): PulseDriverConfig {
  // A full turn of 360 degrees ends where it began, so the jump back to 0 cannot be seen. This
  // period does not follow the duration.
  const hue = { prop: `--beam-hue-${id}`, range: 360, period: size === 'pulse-inner' ? 16 : 14, continuous: true }
  return {
    oscillators: pulseOscillatorDefs(id, pulseParams(size, theme, duration)),
    hue: staticColors ? undefined : hue,
  }
}
