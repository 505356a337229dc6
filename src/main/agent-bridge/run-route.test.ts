/*
 * Checks who pays for a run by calling the router with a faked service stack and looking at the
 * route it returns or the error it throws. A case sets only the options and request fields that
 * matter to it, and the rest comes from the defaults in `route`. The fake backend gives one fixed
 * answer to a start and collects what it is told about finished runs in a list that the tests
 * share.
 */
import { expect, test } from 'vitest'
import type { RunRequest } from '../../shared/agent-events.ts'
import type { RunFinishInput, RunStartResult } from '../stack/runs/run-records.ts'
import type { Stack } from '../stack/stack.ts'
import { createRunRouter, type RunRouteOptions } from './run-route.ts'

/**
 * Grows across the tests, because refused and unmetered starts are closed with an error too. Look
 * for an entry in it instead of comparing the whole list.
 */
const finished: RunFinishInput[] = []

/** A service stack whose backend answers a run's start like this. */
const metered = (answer: RunStartResult) => () =>
  ({
    mode: 'remote',
    runs: {
      start: async () => answer,
      async finish(_: string, input: RunFinishInput) {
        finished.push(input)
      },
    },
  }) as unknown as Stack

const accepted = metered({ ok: true, runId: 'b1', provider: 'gateway', baseUrl: 'http://gate', authToken: 'k' })
const unmetered = metered({ ok: 'unmetered', runId: 'b1', message: '' })
const GATEWAY_ONLY = 'stealth/cat-jam'

/**
 * The defaults lead to the user's own key: a packaged build that has a key and no service stack.
 */
const route = (
  options: Partial<RunRouteOptions>,
  request: Partial<RunRequest> = {},
  signal = new AbortController().signal,
) =>
  createRunRouter({
    isPackaged: true,
    prefersLocalKey: () => false,
    hasLocalKey: () => true,
    isOnline: () => true,
    projectKey: () => null,
    stack: () => undefined,
    ...options,
  })({ task: '', model: 'm', mode: 'agent', ...request }, signal, () => {})

// A text in the last column is part of the error shown to the user; an object holds fields that
// the route must have.
test.each<[string, Partial<RunRouteOptions>, Partial<RunRequest>, object | string]>([
  ['the user’s key', {}, {}, {}],
  ['no key for a model of the gateway', {}, { model: GATEWAY_ONLY }, 'only available on a Orvane account'],
  [
    'the backend',
    { stack: accepted },
    {},
    { billingRunId: 'b1', provider: { baseUrl: 'http://gate', authToken: 'k', kind: 'gateway' } },
  ],
  ['the user’s key when the backend says so', { stack: unmetered }, {}, {}],
  [
    'nobody, as the backend says',
    { stack: metered({ ok: false, reason: 'refused', message: 'Plan used up' }) },
    {},
    'Plan used up',
  ],
  ['a developer’s key when asked for', { isPackaged: false, stack: accepted }, { preferLocalApiKey: true }, {}],
  [
    'a developer’s key that is missing',
    { isPackaged: false, hasLocalKey: () => false },
    { preferLocalApiKey: true },
    'Add your OpenRouter key',
  ],
  ['nobody in a development build without a backend', { isPackaged: false }, {}, 'This build is in local mode'],
  [
    'nobody in a development build that is signed out',
    { isPackaged: false, stack: unmetered },
    {},
    'Sign in to start a run.',
  ],
  [
    'still the backend where only developers may choose',
    { stack: accepted },
    { preferLocalApiKey: true },
    { billingRunId: 'b1' },
  ],
])('a run is paid by %s', async (_, options, request, expected) => {
  if (typeof expected === 'string') await expect(route(options, request)).rejects.toThrow(expected)
  else expect(await route(options, request)).toMatchObject(expected)
})

test('a run that the backend accepts after it was stopped is closed there', async () => {
  const stop = new AbortController()
  const starting = route({ stack: accepted }, {}, stop.signal)
  // The router has already run up to its wait for the backend, so the abort is noticed only after
  // the answer has come.
  stop.abort()
  expect(await starting).toBeUndefined()
  expect(finished).toContainEqual(expect.objectContaining({ outcome: 'aborted', tokensIn: 0 }))
})
