import { beforeEach, expect, test } from 'vitest'
import { type ActiveRun, type CoreState, createCoreState } from '../agent/core-state.ts'
import type { RunId } from '../keys.ts'
import type { StudioClient } from './client.ts'
import { createLiveLink, type LiveLink } from './live-link.ts'
import { failedResult, okResult } from './result.ts'
import { createSnapshots } from './snapshot.ts'

interface Program {
  starts: Promise<void> | undefined
  answers: boolean
  /** It reaches Studio, but not the place in use. */
  lacksPlace: boolean
  exited: boolean
  closed: boolean
  mode: string
  /** Holds back the answers to what is asked meanwhile. */
  delay?: Promise<void>
}

let programs: Program[]
let next: Partial<Program>
let now: number
let state: CoreState
let link: LiveLink

function createClient(): StudioClient {
  const program: Program = {
    starts: undefined,
    answers: true,
    lacksPlace: false,
    exited: false,
    closed: false,
    mode: 'Edit',
    ...next,
  }
  programs.push(program)
  return {
    connect: async () => program.starts,
    close: async () => {
      program.closed = true
    },
    hasExited: () => program.exited,
    listTools: () => [],
    chosenWindow: () => undefined,
    getActiveStudioId: async () => undefined,
    call: async (name) =>
      name === 'list_roblox_studios' && program.lacksPlace
        ? { ...okResult(''), json: { studios: [{ id: 'other', state: 'Edit' }] } }
        : failedResult('text', 'no'),
    async getStudioState() {
      const { answers, mode, delay } = program
      await delay
      return answers
        ? { result: okResult(''), state: { mode, availableDataModels: [mode], datamodelType: mode, raw: '' } }
        : { result: failedResult('transport', 'no') }
    },
  } as Partial<StudioClient> as StudioClient
}

const running = (id: string, withoutStudio = false) => {
  const run = { id: id as RunId, withoutStudio, abort: new AbortController() } as ActiveRun
  state.runs.set(run.id, run)
  return run
}

const openPrograms = () => programs.filter((program) => !program.closed).length

beforeEach(() => {
  programs = []
  next = {}
  now = 1_000_000
  state = createCoreState()
  const snapshots = createSnapshots({
    models: () => ({ availableModels: [], defaultModel: 'm' }),
    hasKey: () => true,
    now: () => now,
  })
  link = createLiveLink({ state, snapshots, createClient, now: () => now })
})

test('a program that does not start is reported in the snapshot and tried again', async () => {
  next = { starts: Promise.reject(new Error('not installed')) }
  expect(await link.connect()).toMatchObject({
    link: 'offline',
    warnings: ['Failed to connect to StudioMCP: not installed'],
  })
  next = {}
  expect(await link.refresh()).toMatchObject({ connected: true })
  expect(openPrograms()).toBe(1)
})

test('callers that meet a connect under way share it, and no program is left behind', async () => {
  let fail = (_: Error) => {}
  next = {
    starts: new Promise((_, reject) => {
      fail = reject
    }),
  }
  const first = link.connect()
  const others = [link.refresh(), link.recoverAfterWake(), link.connect()]
  fail(new Error('busy'))

  expect(new Set(await Promise.all([first, ...others])).size).toBe(1)
  expect(programs).toHaveLength(1)
  expect(openPrograms()).toBe(0)
  next = {}
  expect(await link.refresh()).toMatchObject({ connected: true })
})

test('an ended program is replaced; its runs stop, except those that need no Studio', async () => {
  await link.connect()
  const [stopped, offline] = [running('a'), running('b', true)]
  for (const program of programs) program.exited = true

  // The page must see the outage, or the stopped turn is never resumed.
  expect(await link.refresh()).toMatchObject({ connected: false, link: 'degraded' })
  expect(await link.refresh()).toMatchObject({ connected: true })
  expect(stopped.abort.signal.reason).toBe('disconnect')
  expect(offline.abort.signal.aborted).toBe(false)
  expect(openPrograms()).toBe(1)
})

test('an answer that comes late does not replace a newer one', async () => {
  await link.connect()
  const [program] = programs as [Program]
  let answer = () => {}
  Object.assign(program, { mode: 'Play', delay: new Promise<void>((done) => (answer = done)) })
  const late = link.refresh()
  Object.assign(program, { mode: 'Edit', delay: undefined })
  await link.refresh()
  answer()
  expect((await late).state?.mode).toBe('Edit')
  expect(state.snapshot?.state?.mode).toBe('Edit')
})

test('an answer of a program that was replaced meanwhile does not show Studio as gone', async () => {
  await link.connect()
  const [program] = programs as [Program]
  let answer = () => {}
  program.delay = new Promise<void>((done) => (answer = done))
  const late = link.refresh()
  Object.assign(program, { exited: true, answers: false })
  await link.refresh()
  answer()
  expect(await late).toMatchObject({ connected: true })
})

test('a dead link is started anew after four failed polls, and not again within 45 seconds', async () => {
  next = { answers: false, lacksPlace: true }
  await link.connect()
  const polls = async (count: number) => {
    for (let poll = 0; poll < count; poll++) await link.refresh()
    return programs.length
  }
  expect(await polls(9)).toBe(1)
  for (const program of programs) program.lacksPlace = false
  next = { answers: false }
  expect(await polls(1)).toBe(2)
  expect(await polls(9)).toBe(2)
  now += 45_000
  expect(await polls(1)).toBe(3)
})

test('after a wake one silence is enough', async () => {
  await link.connect()
  await link.recoverAfterWake()
  expect(programs).toHaveLength(1)
  for (const program of programs) program.answers = false
  await link.recoverAfterWake()
  expect(programs).toHaveLength(2)
})

test('a link that is closed while it is being renewed starts no program any more', async () => {
  await link.connect()
  const renewed = link.connect()
  await link.close()
  await renewed
  expect(openPrograms()).toBe(0)
})
