import { type RefObject, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'

/**
 * Whether the content is taller than its box; asked only while the box is capped. The observer reports before the frame
 * is painted, so what depends on the answer comes with the box. A box that the browser skips, far off screen, is
 * measured once it comes near.
 */
export function useOverflow(box: RefObject<HTMLElement | null>, capped: boolean): boolean {
  const [overflows, setOverflows] = useState(false)

  useLayoutEffect(() => {
    const outer = box.current
    if (!outer || !capped) return
    const observer = new ResizeObserver(() => {
      const taller = outer.scrollHeight - outer.clientHeight > 1
      flushSync(() => setOverflows(taller))
    })
    observer.observe(outer)
    // The box keeps its size when its content outgrows it.
    if (outer.firstElementChild) observer.observe(outer.firstElementChild)
    return () => observer.disconnect()
  }, [box, capped])

  return overflows
}
