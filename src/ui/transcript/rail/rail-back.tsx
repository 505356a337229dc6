import type { MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { Button } from '../../controls/button.tsx'

/**
 * The click handler of a button that goes from a list to one of its items, or back. The new view starts at its top,
 * and after a key press its first button takes the focus from the pressed one, which is gone.
 */
export const switchRailView =
  (show: () => void) =>
  ({ currentTarget, detail: clickCount }: MouseEvent) => {
    const rail = currentTarget.closest('section')
    flushSync(show)
    rail?.scrollTo(0, 0)
    if (clickCount === 0) rail?.querySelector('button')?.focus()
  }

export const RailBack = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <Button kind="ghost" size="small" aria-label={label} data-icon-only onClick={switchRailView(onClick)}>
    ←
  </Button>
)
