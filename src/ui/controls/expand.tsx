import { type ReactNode, useState } from 'react'
import styles from './expand.module.css'
import { useOnceOpen } from './once-open.ts'

interface ExpandProps {
  open: boolean
  id?: string
  children: ReactNode
}

/** Opens and closes below its head; while closed it is hidden from everybody. Drawn only once it was open. */
export function Expand({ open, id, children }: ExpandProps) {
  const [openAtFirst] = useState(open)
  const wasOpen = useOnceOpen(open)
  const [moves, setMoves] = useState(false)
  if (open !== openAtFirst && !moves) setMoves(true)
  return (
    <div id={id} className={styles.region} data-moves={moves} hidden={!open}>
      {wasOpen && children}
    </div>
  )
}
