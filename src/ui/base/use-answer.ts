import { useEffect, useState } from 'react'

/**
 * Asks the main process once, when the view mounts. The value is undefined until the answer arrives, and stays so when
 * the call fails or the bridge lacks it. `ask` must keep its identity between renders.
 */
export function useAnswer<Value>(ask: () => Promise<Value> | undefined) {
  const [value, setValue] = useState<Value>()
  useEffect(() => {
    let isMounted = true
    ask()?.then(
      (answer) => isMounted && setValue(answer),
      (cause) => console.warn('[app] request failed', { request: ask.name, cause }),
    )
    return () => {
      isMounted = false
    }
  }, [ask])
  return [value, setValue] as const
}

/** As `useAnswer`, but asks again at this interval. A failed call keeps the last value. */
export function usePolled<Value>(ask: () => Promise<Value> | undefined, intervalMs: number) {
  const [value, setValue] = useAnswer(ask)
  useEffect(() => {
    // The first request has logged the failure; a line at every interval would flood the log.
    const timer = setInterval(() => ask()?.then(setValue, () => {}), intervalMs)
    return () => clearInterval(timer)
  }, [ask, intervalMs, setValue])
  return [value, setValue] as const
}
