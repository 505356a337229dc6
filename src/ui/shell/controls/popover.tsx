/*
 * Joins a trigger element and its content into one Base UI popover, drawn through a portal and
 * kept 12 pixels from the edges of the visible area.
 */
import { Popover as Base } from '@base-ui/react/popover'
import type { ReactElement, ReactNode } from 'react'
import type { MenuPlace } from './menu.tsx'
import styles from './popover.module.css'

interface PopoverProps extends MenuPlace {
  /** The button that opens it. */
  trigger: ReactElement
  /** Names the popover to a screen reader. */
  label: string
  /**
   * Left undefined, the popover keeps its own open state; a boolean hands that state to the
   * caller, who must then follow onOpenChange.
   */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  children: ReactNode
}

export const Popover = ({
  trigger,
  label,
  open,
  onOpenChange,
  side = 'bottom',
  align = 'start',
  sideOffset = 6,
  children,
}: PopoverProps) => (
  <Base.Root open={open} onOpenChange={onOpenChange}>
    <Base.Trigger render={trigger} />
    <Base.Portal>
      <Base.Positioner {...{ side, align, sideOffset }} collisionPadding={12}>
        <Base.Popup className={styles.popup} aria-label={label}>
          {children}
        </Base.Popup>
      </Base.Positioner>
    </Base.Portal>
  </Base.Root>
)
