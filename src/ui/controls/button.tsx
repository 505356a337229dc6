import type { ComponentProps, ReactNode } from 'react'
import styles from './button.module.css'
import { Spinner } from './spinner.tsx'
import { Tooltip, type TooltipSide } from './tooltip.tsx'

export interface ButtonProps extends ComponentProps<'button'> {
  /** A view has one primary button at most. */
  kind?: 'primary' | 'secondary' | 'ghost' | 'danger'
  size?: 'small' | 'medium' | 'large'
  icon?: ReactNode
  /** The press is being carried out; further ones are ignored. */
  busy?: boolean
}

export function Button({
  kind = 'secondary',
  size = 'medium',
  icon,
  busy = false,
  className = '',
  onClick,
  children,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={`${styles.button} ${className}`}
      data-kind={kind}
      data-size={size}
      // Not disabled while busy: a disabled button loses the focus.
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      onClick={busy ? (event) => event.preventDefault() : onClick}
    >
      {busy ? <Spinner size={14} /> : icon}
      {children}
    </button>
  )
}

export interface IconButtonProps extends Omit<ButtonProps, 'icon' | 'aria-label'> {
  /** Names the button to everybody: as its tooltip and to a screen reader. */
  label: string
  /** For a screen reader, where the tooltip is too short without what stands around the button. */
  spokenLabel?: string
  shortcut?: string
  tooltipSide?: TooltipSide
}

export const IconButton = ({
  label,
  spokenLabel = label,
  shortcut,
  tooltipSide,
  kind = 'ghost',
  busy,
  children,
  ...rest
}: IconButtonProps) => (
  <Tooltip label={label} shortcut={shortcut} side={tooltipSide}>
    <Button {...rest} kind={kind} busy={busy} aria-label={spokenLabel} data-icon-only>
      {!busy && children}
    </Button>
  </Tooltip>
)
