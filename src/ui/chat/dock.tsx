import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { prefersReducedMotion } from '../base/media-query.ts'
import styles from './dock.module.css'

const GLIDE = { duration: 260, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' }

interface DockProps {
  /** The dock's last position. With the first message it moves from the middle of the chat to its end. */
  lastTop: RefObject<number | undefined>
  children: ReactNode
}

/** The composer with the notices and the card above it. */
export function Dock({ lastTop, children }: DockProps) {
  const dock = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const element = dock.current
    if (!element) return
    const top = () => element.getBoundingClientRect().top
    const moved = (lastTop.current ?? top()) - top()
    if (moved !== 0 && !prefersReducedMotion()) {
      element.animate([{ transform: `translateY(${moved}px)` }, { transform: 'none' }], GLIDE)
    }
    return () => {
      lastTop.current = top()
    }
  }, [lastTop])

  // A box that can scroll cuts off the composer's glow, so the dock becomes one only when it has to.
  const [scrolls, setScrolls] = useState(false)
  useEffect(() => {
    const [element, stack] = [dock.current, dock.current?.firstElementChild]
    if (!element || !stack) return
    const observer = new ResizeObserver(() => setScrolls(stack.clientHeight > element.clientHeight))
    observer.observe(element)
    observer.observe(stack)
    return () => observer.disconnect()
  }, [])

  return (
    <div ref={dock} className={styles.dock} data-scrolls={scrolls}>
      <div className={styles.stack}>{children}</div>
    </div>
  )
}
