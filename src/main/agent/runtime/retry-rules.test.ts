import { expect, test } from 'vitest'
import { errorText, isTransientNetworkError, isTransientProviderFailure, transientRetryDelayMs } from './retry-rules.ts'

test.each([
  ['', false],
  ['API Error: 529 Overloaded', true],
  ['API Error:503', true],
  ['API Error: Request rejected (429)', false],
  ['rate_limit', true],
  ['overloaded_error', true],
  ['API Error: 5000', false],
  ['API Error: 401 overloaded', false],
  ['API Error: 429 insufficient credits', false],
  ['overloaded: prompt is too long', false],
  ['something else', false],
])('the provider says "%s"', (text, isTransient) => {
  expect(isTransientProviderFailure(text)).toBe(isTransient)
})

test.each([
  [new TypeError('fetch failed'), true],
  [{ message: 'getaddrinfo ENOTFOUND models.test' }, true],
  ['HTTP 403 after a timeout', false],
  ['429 unauthorized burst', true],
  ['exited with code 15030', false],
  [{}, false],
  [undefined, false],
])('the network error %o', (error, isTransient) => {
  expect(isTransientNetworkError(error)).toBe(isTransient)
})

test.each([
  [new Error('boom'), 'boom'],
  [{ code: 7 }, ''],
  [null, ''],
  [' 42 ', ' 42 '],
  [42, '42'],
])('the text of %o', (error, text) => {
  expect(errorText(error)).toBe(text)
})

test('repeats wait longer each time, or as long as the environment says', () => {
  const delays = [1, 2, 3, 4].map((attempt) => transientRetryDelayMs(attempt, {}, () => 0.5))
  expect(delays).toEqual([2000, 6000, 15_000, 15_000])
  expect([0, 0.999].map((random) => transientRetryDelayMs(1, {}, () => random))).toEqual([1500, 2499])
  expect(transientRetryDelayMs(2, { TESSELYN_TRANSIENT_RETRY_DELAY_MS: '0' })).toBe(0)
  expect(transientRetryDelayMs(1, { TESSELYN_TRANSIENT_RETRY_DELAY_MS: 'abc' }, () => 0.5)).toBe(2000)
})
