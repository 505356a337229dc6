/*
 * Draws a focusable separator and turns pointer drags and arrow keys into widths for the column
 * beside it. It keeps no width of its own: each new value is clamped and handed to onChange, and
 * shows only when it comes back as a prop.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { clamp } from '../../../shared/numbers.ts'
import styles from './resizer.module.css'

const KEY_STEP = 16

interface ResizerProps {
  label: string
  width: number
  min: number
  max: number
  /** The side on which the resized column lies. */
  side: 'left' | 'right'
  onChange: (width: number) => void
}

/** The line between two columns, moved by pointer or with the arrow keys. */
export function Resizer({ label, width, min, max, side, onChange }: ResizerProps) {
  // Moving right widens a left column and narrows a right one: from 300, a move of 30 pixels gives
  // 330 or 270.
  const towards = side === 'left' ? 1 : -1

  const drag = (event: PointerEvent) => {
    event.preventDefault()
    const startX = event.clientX
    // Both width and startX are those of the press, so each move is measured from there and not
    // added to the last.
    const move = ({ clientX }: MouseEvent) => onChange(clamp(width + (clientX - startX) * towards, min, max))
    const end = () => {
      document.body.classList.remove('is-col-resize')
      window.removeEventListener('pointermove', move)
      window.removeEventListener('pointerup', end)
      window.removeEventListener('pointercancel', end)
    }
    document.body.classList.add('is-col-resize')
    window.addEventListener('pointermove', move)
    window.addEventListener('pointerup', end)
    window.addEventListener('pointercancel', end)
  }
  const moveByKey = (event: KeyboardEvent) => {
    // Any other key gives undefined and keeps its default, so Tab still leaves the separator.
    const step = { ArrowRight: KEY_STEP, ArrowLeft: -KEY_STEP }[event.key]
    if (!step) return
    event.preventDefault()
    onChange(clamp(width + step * towards, min, max))
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot be moved
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuenow={width}
      aria-valuemin={min}
      aria-valuemax={max}
      tabIndex={0}
      className={styles.resizer}
      data-side={side}
      onPointerDown={drag}
      onKeyDown={moveByKey}
    />
  )
}
