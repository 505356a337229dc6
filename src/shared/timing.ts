/** Waits, but no longer than until the signal aborts. */
export function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  if (ms <= 0 || signal?.aborted) return Promise.resolve()
  return new Promise((done) => {
    const end = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
      done()
    }
    const timer = setTimeout(end, ms)
    signal?.addEventListener('abort', end, { once: true })
  })
}

/** The promise's outcome, or the fallback when it takes longer. */
export async function raceWithTimeout<Value, Fallback>(
  promise: Promise<Value>,
  ms: number,
  fallback: Fallback,
): Promise<Value | Fallback> {
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await Promise.race([
      promise,
      new Promise<Fallback>((done) => {
        timer = setTimeout(() => done(fallback), ms)
      }),
    ])
  } finally {
    clearTimeout(timer)
  }
}

export interface WaitOptions {
  timeoutMs: number
  intervalMs?: number
  signal?: AbortSignal
  sleep?: typeof sleep
  now?: () => number
}

/** True as soon as the condition holds, false at the time-out or when the signal aborts. */
export async function waitForCondition(
  ready: () => boolean | Promise<boolean>,
  { timeoutMs, intervalMs = 400, signal, sleep: pause = sleep, now = Date.now }: WaitOptions,
): Promise<boolean> {
  const end = now() + timeoutMs
  while (!signal?.aborted) {
    if (await ready()) return true
    const left = end - now()
    if (left <= 0) return false
    await pause(Math.min(intervalMs, left), signal)
  }
  return false
}

export function isAbortError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  const { name, message } = error as { name?: unknown; message?: unknown }
  return name === 'AbortError' || (typeof message === 'string' && /abort/i.test(message))
}
