import { useState } from 'react'

/** False until something was first open: what nobody has looked at yet need not be drawn. */
export function useOnceOpen(open: boolean): boolean {
  const [wasOpen, setWasOpen] = useState(open)
  if (open && !wasOpen) setWasOpen(true)
  return wasOpen
}
