import { Popover as Base } from '@base-ui/react/popover'
import type { ReactElement, ReactNode } from 'react'
import type { MenuPlace } from './menu.tsx'
import styles from './popover.module.css'
import { type FinalFocus, unlessInDialog } from './popups.ts'

interface PopoverProps extends MenuPlace {
  /** The button that opens it. */
  trigger: ReactElement
  /** Names the popover to a screen reader. */
  label: string
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** How far it keeps from the window's edges. */
  collisionPadding?: Base.Positioner.Props['collisionPadding']
  /** Where focus goes when it closes; by itself it goes back to the button. */
  finalFocus?: FinalFocus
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
  collisionPadding = 12,
  finalFocus,
  children,
}: PopoverProps) => (
  <Base.Root open={open} onOpenChange={onOpenChange}>
    <Base.Trigger render={trigger} />
    <Base.Portal>
      <Base.Positioner {...{ side, align, sideOffset, collisionPadding }}>
        <Base.Popup className={styles.popup} aria-label={label} finalFocus={unlessInDialog(finalFocus)}>
          {children}
        </Base.Popup>
      </Base.Positioner>
    </Base.Portal>
  </Base.Root>
)
