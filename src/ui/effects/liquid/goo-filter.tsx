/*
 * Builds the primitives inside an SVG filter, which are chained by their result names. The blurred
 * and cut source ends up as "shape", directly or by way of the noise displacement, and the later
 * steps read only that name. If there are shadows, a hard-edged copy called "bin" feeds one pass
 * per shadow, and a merge puts the shape on top. Without shadows, the shape is the last result and
 * so the output.
 */
import { roundTo } from '../numbers.ts'
import type { ShadowLayer } from './shadow-list.ts'

/** Keeps the colours and maps alpha to `gain` × alpha + `intercept`. */
const alphaMatrix = (gain: number, intercept: number) => `1 0 0 0 0  0 1 0 0 0  0 0 1 0 0  0 0 0 ${gain} ${intercept}`

/** A hard edge at alpha 0.5. */
const BINARIZE = alphaMatrix(60, -29.5)

/**
 * Needs "bin" to be defined earlier in the filter. A step that is left out hands on the name of
 * the step before: with no blur but an offset, s0-sp goes straight into s0-o, and the flood colour
 * is cut to that.
 */
function ShadowPass({ name, layer: { x, y, blur, spread, color } }: { name: string; layer: ShadowLayer }) {
  const [isBlurred, isOffset] = [blur > 0, x !== 0 || y !== 0]
  const spreadOut = `${name}-sp`
  const blurred = isBlurred ? `${name}-b` : spreadOut
  const offset = isOffset ? `${name}-o` : blurred
  // A CSS shadow's blur radius is twice the standard deviation, hence the halving.
  return (
    <>
      <feMorphology in="bin" operator={spread > 0 ? 'dilate' : 'erode'} radius={Math.abs(spread)} result={spreadOut} />
      {isBlurred && <feGaussianBlur in={spreadOut} stdDeviation={blur / 2} result={blurred} />}
      {isOffset && <feOffset in={blurred} dx={x} dy={y} result={offset} />}
      <feFlood floodColor={color} result={`${name}-c`} />
      <feComposite in={`${name}-c`} in2={offset} operator="in" result={name} />
    </>
  )
}

interface GooFilterProps {
  blur: number
  contrast: number
  /**
   * Displacement moves a pixel by the scale times (channel - 0.5), so a scale of twice this value
   * shifts by at most this many pixels.
   */
  waviness: number
  wavinessFreq: number
  shadows: ShadowLayer[]
}

/** Blurs the shapes so that close ones run together, cuts the blur back to an edge, and lays shadows under it. */
export function GooFilterPrimitives({ blur, contrast, waviness, wavinessFreq, shadows }: GooFilterProps) {
  // The index keeps the result names of the passes apart. The merge takes them in reverse, because
  // the first shadow of a CSS list lies on top.
  const passes = shadows.map((layer, i) => ({ name: `s${i}`, layer }))
  // The edge lies at the same blurred alpha, 5/12, whatever the contrast.
  const threshold = alphaMatrix(contrast, roundTo(0.5 - (contrast * 5) / 12, 2))
  // A contrast of 18 gives 18 × alpha - 7: nothing below about 0.39, opaque from about 0.44, and
  // one half at 5/12.
  return (
    <>
      <feGaussianBlur in="SourceGraphic" stdDeviation={blur} result="blur" />
      <feColorMatrix in="blur" type="matrix" values={threshold} result="goo" />
      <feComposite in="SourceGraphic" in2="goo" operator="atop" result={waviness > 0 ? 'smooth' : 'shape'} />
      {waviness > 0 && (
        <>
          <feTurbulence type="fractalNoise" baseFrequency={wavinessFreq} numOctaves={2} seed={7} result="noise" />
          <feDisplacementMap
            in="smooth"
            in2="noise"
            scale={2 * waviness}
            xChannelSelector="R"
            yChannelSelector="G"
            result="shape"
          />
        </>
      )}
      {passes.length > 0 && (
        <>
          <feColorMatrix in="shape" type="matrix" values={BINARIZE} result="bin" />
          {passes.map((pass) => (
            <ShadowPass key={pass.name} {...pass} />
          ))}
          <feMerge>
            {passes.toReversed().map(({ name }) => (
              <feMergeNode key={name} in={name} />
            ))}
            <feMergeNode in="shape" />
          </feMerge>
        </>
      )}
    </>
  )
}
