/// <reference types="@vitest/browser-playwright" />
import { onTestFinished, vi } from 'vitest'
import { cdp } from 'vitest/browser'

/** Animation frames come only when the test runs them, 60 a second by their time stamps. */
export function holdFrames() {
  const pending = new Map<number, FrameRequestCallback>()
  let [lastId, nowMs] = [0, 0]
  vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) => {
    lastId += 1
    pending.set(lastId, callback)
    return lastId
  })
  vi.stubGlobal('cancelAnimationFrame', (id: number) => pending.delete(id))
  onTestFinished(() => void vi.unstubAllGlobals())

  return {
    pending: () => pending.size,
    run(count: number, stepMs = 1000 / 60) {
      for (let frame = 0; frame < count; frame += 1) {
        nowMs += stepMs
        const due = [...pending.values()]
        pending.clear()
        for (const callback of due) callback(nowMs)
      }
    },
  }
}

/** Until the end of the test. */
export async function preferReducedMotion() {
  const emulate = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] })
  await emulate('reduce')
  onTestFinished(async () => void (await emulate('')))
}
