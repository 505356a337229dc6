// All of a glow but its host element. Loaded when the first glow is shown.

import { memo, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { clamp } from '../../../shared/numbers.ts'
import { usePrefersReducedMotion } from '../../base/media-query.ts'
import { roundTo } from '../numbers.ts'
import { useSystemTheme } from '../theme.ts'
import { type BeamSize, sizePresets, sizeThemePresets } from './presets.ts'
import { registerPulseInstance } from './pulse-loop.ts'
import { getPulseDriverConfig } from './pulse-motion.ts'
import { generatePulseInnerVariantCSS, generatePulseOuterVariantCSS } from './pulse-styles.ts'
import type { BeamStyleOptions } from './style-rules.ts'
import { generateBorderVariantCSS, generateLineVariantCSS, generateSmallVariantCSS } from './travel-styles.ts'

/**
 * Typed as a full `Record`, so a new `BeamSize` does not compile until it has a generator.
 */
const GENERATORS: Record<BeamSize, (options: BeamStyleOptions) => string> = {
  sm: generateSmallVariantCSS,
  md: generateBorderVariantCSS,
  line: generateLineVariantCSS,
  'pulse-outside': generatePulseOuterVariantCSS,
  'pulse-inner': generatePulseInnerVariantCSS,
}

const generateBeamCSS = (options: BeamStyleOptions) => GENERATORS[options.size](options)

/** Written again only when one of the options changes. */
const BeamStyle = memo((options: BeamStyleOptions) => <style>{generateBeamCSS(options)}</style>)

/**
 * Starts as true, so a glow is treated as visible until the observer first reports. The margin
 * counts a host as near from 256 px outside the viewport, which gives the glow time to start
 * before it scrolls in.
 */
function useIsNearViewport(host: HTMLElement): boolean {
  const [isNear, setIsNear] = useState(true)
  useEffect(() => {
    // Several changes can arrive in one batch; only the last entry tells the present state.
    const observer = new IntersectionObserver((entries) => setIsNear(entries.at(-1)?.isIntersecting ?? true), {
      rootMargin: '256px',
    })
    observer.observe(host)
    return () => observer.disconnect()
  }, [host])
  return isNear
}

/** The spots are designed for an element of 350 by 140 px. Returns the function that stops following the child. */
function scaleWithChild(host: HTMLElement) {
  const child = host.firstElementChild
  if (!child) return undefined
  const setScale = (axis: string, scale: number) =>
    host.style.setProperty(`--pulse-glow-s${axis}`, `${roundTo(clamp(scale, 0.35, 4), 3)}`)

  // A `ResizeObserver` also reports once when observing begins, so this sets the first scale too.
  // A child 700 px wide and 140 px high gets 2 and 1.
  const observer = new ResizeObserver(() => {
    const { width, height } = child.getBoundingClientRect()
    // A child that is not laid out measures zero; the last scale is kept rather than falling to
    // the lower limit.
    if (width === 0 || height === 0) return
    setScale('x', width / 350)
    setScale('y', height / 140)
  })
  observer.observe(child)
  return () => {
    observer.disconnect()
    for (const axis of ['x', 'y']) host.style.removeProperty(`--pulse-glow-s${axis}`)
  }
}

const radiusOf = (child: Element | null) => (child ? Number.parseFloat(getComputedStyle(child).borderTopLeftRadius) : 0)

/** What is left out comes from the look's presets; the corner radius from the wrapped child, if it has one. */
export interface BeamOptions extends Partial<Omit<BeamStyleOptions, 'id' | 'theme'>> {
  /** "auto" follows the system. */
  theme?: BeamStyleOptions['theme'] | 'auto'
}

interface BeamLightProps extends BeamOptions {
  id: string
  host: HTMLElement
  active: boolean
}

export function BeamLight({ id, host, active, size = 'md', colorVariant = 'colorful', ...given }: BeamLightProps) {
  const systemTheme = useSystemTheme()
  const theme = given.theme === 'auto' ? systemTheme : (given.theme ?? 'dark')
  const preset = sizeThemePresets[size][theme]
  const { duration = sizePresets[size].duration, hueRange = 30, glowSize = 1 } = given
  const { brightness = preset.brightness ?? 1.3, saturation = preset.saturation } = given
  const staticColors = colorVariant === 'mono' || (given.staticColors ?? false)
  // `??` keeps an explicit radius of 0, while `||` lets a child with square corners, or no child,
  // fall back to the preset. The style is read only when a dependency changes, so later restyling
  // of the child is not noticed.
  const borderRadius = useMemo(
    () => given.borderRadius ?? (radiusOf(host.firstElementChild) || sizePresets[size].borderRadius),
    [given.borderRadius, host, size],
  )
  const isNear = useIsNearViewport(host)
  const isStill = usePrefersReducedMotion()
  const pulse = size === 'pulse-outside' || size === 'pulse-inner' ? size : undefined

  // A breathing glow that is switched off fades out first.
  const [isShown, setIsShown] = useState(active)
  // Without a running pulse to fade, off screen or under reduced motion, the glow ends at once
  // instead of waiting for an animation.
  const canFade = pulse !== undefined && isNear && !isStill
  // Sets state during render, which React handles by rendering again before the children. The
  // first comparison stops the loop: once both values agree, nothing more is set. Switching off
  // with `canFade` true leaves `isShown` on until the fade has ended.
  if (active !== isShown && (active || !canFade)) setIsShown(active)
  const isFading = isShown && !active

  // The host belongs to the caller, so its attributes are set by hand, and in a layout effect so
  // that they change before the next paint.
  useLayoutEffect(() => {
    host.toggleAttribute('data-active', active)
    host.toggleAttribute('data-fading', isFading)
    host.toggleAttribute('data-paused', active && !isNear)
  }, [host, active, isFading, isNear])

  useEffect(() => {
    if (!isFading) return
    const end = ({ animationName }: AnimationEvent) => {
      // `animationend` bubbles, so animations of the wrapped child arrive here as well; the name
      // with the id picks out this glow's own fade.
      if (animationName === `beam-fade-out-${id}`) setIsShown(false)
    }
    host.addEventListener('animationend', end)
    return () => host.removeEventListener('animationend', end)
  }, [host, id, isFading])

  useEffect(() => (size === 'pulse-outside' ? scaleWithChild(host) : undefined), [host, size])

  // Built on `isShown`, not `active`, so the waves go on through the fade-out.
  const moves = isShown && isNear && !isStill
  useEffect(() => {
    // The function returned by the registration is the effect's cleanup, so a change of any option
    // leaves the loop and joins it again with a new config.
    if (pulse && moves)
      return registerPulseInstance(host, getPulseDriverConfig(pulse, theme, duration, staticColors, id))
  }, [host, id, pulse, moves, theme, duration, staticColors])

  const options = { theme, staticColors, borderRadius, duration, brightness, saturation, hueRange, glowSize }
  return <BeamStyle id={id} size={size} colorVariant={colorVariant} {...options} />
}
