/*
 * Builds tooltips on Base UI in two layers: a portalled bubble with an optional key cap, and a
 * complete tooltip that ties such a bubble to its trigger. The provider around them supplies the
 * shared timing.
 */
import { Tooltip as Base } from '@base-ui/react/tooltip'
import type { ReactElement, ReactNode } from 'react'
import { KeyCap } from './key-cap.tsx'
import styles from './tooltip.module.css'

export type TooltipSide = 'top' | 'bottom' | 'left' | 'right'

/** Once one tooltip was shown, its neighbours show theirs at once. */
export const TooltipProvider = ({ children }: { children: ReactNode }) => (
  <Base.Provider delay={350} timeout={400}>
    {children}
  </Base.Provider>
)

interface TooltipBubbleProps {
  children: ReactNode
  side?: TooltipSide
  shortcut?: string
}

export const TooltipBubble = ({ children, side = 'bottom', shortcut }: TooltipBubbleProps) => (
  <Base.Portal>
    <Base.Positioner side={side} sideOffset={6} collisionPadding={8}>
      <Base.Popup className={styles.bubble}>
        {children}
        {shortcut && <KeyCap>{shortcut}</KeyCap>}
      </Base.Popup>
    </Base.Positioner>
  </Base.Portal>
)

interface TooltipProps {
  label: ReactNode
  /** The element that the tooltip belongs to; nothing is put around it. */
  children: ReactElement
  side?: TooltipSide
  /**
   * Milliseconds before this tooltip opens; left out, the provider's 350 apply.
   */
  delayDuration?: number
  shortcut?: string
}

/**
 * The pointer cannot rest on the bubble to keep it open, so a label should hold nothing to click.
 */
export const Tooltip = ({ label, children, side, delayDuration, shortcut }: TooltipProps) => (
  <Base.Root disableHoverablePopup>
    <Base.Trigger render={children} delay={delayDuration} />
    <TooltipBubble side={side} shortcut={shortcut}>
      {label}
    </TooltipBubble>
  </Base.Root>
)
