import { type ReactNode, useState } from 'react'
import { Button } from '../controls/button.tsx'

/** A button for a view that opens over the whole page. */
export function Opener({ label, children }: { label: string; children: (close: () => void) => ReactNode }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setIsOpen(true)}>{label}</Button>
      {isOpen && children(() => setIsOpen(false))}
    </>
  )
}
