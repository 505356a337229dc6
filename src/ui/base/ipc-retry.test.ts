import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ipcRetry, ipcTry } from './ipc-retry.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Answers with the number of the call, after so many failures. */
function failing(times: number) {
  let calls = 0
  return async () => {
    calls += 1
    if (calls <= times) throw new Error(`failure ${calls}`)
    return calls
  }
}

test.each([
  [0, 0, 1, 1],
  [2, 450, 3, 3],
  [3, 450, 'Error: failure 3', 'fallback'],
])('after %i failures the answer is there in %i ms', async (failures, ms, answer, tried) => {
  const start = Date.now()
  const outcomes = Promise.all([ipcRetry(failing(failures)).catch(String), ipcTry(failing(failures), 'fallback')])
  await vi.runAllTimersAsync()
  expect(await outcomes).toEqual([answer, tried])
  expect(Date.now() - start).toBe(ms)
})
