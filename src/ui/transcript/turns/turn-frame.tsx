import { type ReactNode, useEffect, useRef, useState } from 'react'
import { NearContext } from '../panel-context.ts'
import styles from './turn-frame.module.css'

/**
 * A turn that the browser skips while it is far off screen. It stays in the page, where it can be searched, but goes
 * without what only a reader needs: a chat may have thousands.
 */
export function TurnFrame({ className, children }: { className?: string; children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const [isNear, setIsNear] = useState(false)

  useEffect(() => {
    const element = frame.current
    const look = (event: Event) => setIsNear(!(event as ContentVisibilityAutoStateChangeEvent).skipped)
    element?.addEventListener('contentvisibilityautostatechange', look)
    return () => element?.removeEventListener('contentvisibilityautostatechange', look)
  }, [])

  return (
    <div ref={frame} className={`${styles.frame} ${className}`}>
      <NearContext value={isNear}>{children}</NearContext>
    </div>
  )
}
