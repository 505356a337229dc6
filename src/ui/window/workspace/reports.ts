import { useEffect, useRef } from 'react'
import { stackBridge } from '../../base/bridges.ts'

let mounted = false

/** Reports to the updater that the page was drawn. Use it in a component that disappears when drawing fails. */
export function useRendererMounted(): void {
  useEffect(() => {
    if (mounted) return
    mounted = true
    stackBridge()
      ?.rendererMounted()
      .catch(() => {})
  }, [])
}

/** Tells the application whether a run is going. */
export function useReportBusy(busy: boolean): void {
  const sent = useRef<boolean>(undefined)
  useEffect(() => {
    if (sent.current === busy) return
    sent.current = busy
    stackBridge()
      ?.setBusy(busy)
      .catch(() => {})
  }, [busy])
}
