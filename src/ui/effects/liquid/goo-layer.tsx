// What a liquid group draws behind its content. Loaded when the first group is shown.
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useInstanceId } from '../instance-id.ts'
import { GooFilterPrimitives } from './goo-filter.tsx'
import styles from './goo-layer.module.css'
import { ObserveEngine } from './observe-engine.ts'
import { MOVE_DEFAULTS, type MoveTuning, mapMove } from './settings.ts'
import { divideShadow } from './shadow-list.ts'

export interface GooLook {
  /** How far apart shapes run together: the standard deviation of the blur, in pixels. */
  blur?: number
  /** How sharp the merged edge is. */
  contrast?: number
  fill?: string
  /** A CSS box-shadow list, drawn around the merged shape. */
  shadow?: string
  /** How far beyond the group a blob may swing without being cut off, in pixels. */
  filterPadding?: number
  /** Displaces the edge by noise of this many pixels. */
  waviness?: number
  wavinessFreq?: number
  /** Filter primitives in place of the goo filter. */
  filter?: ReactNode
}

/** Where the items of a group draw their blobs, and what moves them. */
export interface Silhouette {
  portal: SVGGElement
  engine: ObserveEngine
}

function useSize(element: HTMLElement) {
  const [width, setWidth] = useState(0)
  const [height, setHeight] = useState(0)
  useLayoutEffect(() => {
    const measure = () => {
      setWidth(element.offsetWidth)
      setHeight(element.offsetHeight)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [element])
  return { width, height }
}

interface GooLayerProps extends GooLook {
  group: HTMLElement
  onReady: (silhouette: Silhouette) => void
}

export function GooLayer({ group, onReady, shadow, filter, ...look }: GooLayerProps) {
  const { blur = 6, contrast = 18, fill = '#fff', filterPadding = 24, waviness = 0, wavinessFreq = 0.018 } = look
  const filterId = `gooey-${useInstanceId()}`
  const portal = useRef<SVGGElement>(null)
  const { width, height } = useSize(group)
  const { cssFilter, shadows, extent } = divideShadow(shadow)
  const pad = Math.ceil(3 * blur + extent + filterPadding)

  useLayoutEffect(() => {
    if (!portal.current) return
    const engine = new ObserveEngine(() => group)
    onReady({ portal: portal.current, engine })
    return () => engine.dispose()
  }, [group, onReady])

  return (
    <svg className={styles.layer} style={{ filter: cssFilter }} data-gooey-svg="" aria-hidden="true" focusable="false">
      <defs>
        <filter
          id={filterId}
          filterUnits="userSpaceOnUse"
          x={-pad}
          y={-pad}
          width={width + 2 * pad}
          height={height + 2 * pad}
          colorInterpolationFilters="sRGB"
        >
          {filter ?? <GooFilterPrimitives {...{ blur, contrast, waviness, wavinessFreq, shadows }} />}
        </filter>
      </defs>
      {/* React listens for focus on the container of a portal, and Chromium makes such an SVG element a tab stop. */}
      <g ref={portal} tabIndex={-1} filter={`url(#${filterId})`} style={{ fill }} />
    </svg>
  )
}

interface ItemBlobProps extends Silhouette {
  /** The element whose first child is the target. */
  host: RefObject<HTMLElement | null>
  move?: MoveTuning
}

/** React draws the blob once, with no size. From then on only the engine writes to it. */
export function ItemBlob({ portal, engine, host, move }: ItemBlobProps) {
  const blob = useRef<SVGRectElement>(null)
  const { stiffness, damping, stretch, tail } = mapMove(move)

  useLayoutEffect(() => {
    const target = host.current?.firstElementChild
    if (!(target instanceof HTMLElement) || !blob.current) return
    const moveOpts = { ...MOVE_DEFAULTS, stiffness, damping, stretch, tail }
    return engine.add({ target, blob: blob.current, moveOpts })
  }, [engine, host, stiffness, damping, stretch, tail])

  return createPortal(<rect ref={blob} className={styles.blob} x={0} y={0} width={0} height={0} />, portal)
}
