import { type ComponentPropsWithoutRef, useLayoutEffect, useRef } from 'react'
import type { Theme } from '../../base/appearance.ts'
import { usePrefersReducedMotion } from '../../base/media-query.ts'
import { lazyModule, useLazyModule } from '../lazy-module.ts'
import { useResolvedDark } from '../theme.ts'
import type { Tint } from './frame.ts'
import type { OrbSize } from './presets.ts'
import { LABELS, type OrbState } from './states.ts'

const animationModule = lazyModule(() => import('./animate-orb.ts'))

interface ThinkingOrbProps extends ComponentPropsWithoutRef<'canvas'> {
  state?: OrbState
  size?: OrbSize
  theme?: Theme | 'auto'
  /** Factor of the number of dots. */
  dots?: number
  /** Factor of the dots' radii. */
  dotSize?: number
  /** In place of grey ink. A new record sets the orb up again. */
  tint?: Tint
}

/** A sphere of dots whose motion tells what the agent is doing. */
export function ThinkingOrb(props: ThinkingOrbProps) {
  const { state = 'working', size = 64, theme = 'auto', dots = 1, dotSize = 1, tint, style, ...attributes } = props
  const canvas = useRef<HTMLCanvasElement>(null)
  const dark = useResolvedDark(theme, canvas)
  const isStill = usePrefersReducedMotion()
  const animation = useLazyModule(animationModule)

  useLayoutEffect(() => {
    if (canvas.current)
      return animation?.animateOrb(canvas.current, { state, size, dark, isStill, dots, dotSize, tint })
  }, [animation, state, size, dark, isStill, dots, dotSize, tint])

  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label={LABELS[state]}
      style={{ display: 'block', width: size, height: size, ...style }}
      {...attributes}
    />
  )
}
