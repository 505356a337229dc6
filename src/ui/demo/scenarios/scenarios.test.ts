/*
 * Plays the demonstrations without a page, on a fake clock, and checks the events they send.
 * `open` loads a fresh application and returns `play`, which sends one message, answers the cards
 * and collects events stamped with the time since that message. The tests then compare durations,
 * tool results, Luau sources, film marks and cuts, and what happens on refusal, stop or a failed
 * load.
 */
import { diffLines } from 'diff'
import { LuauState } from 'luau-web'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBridges } from '../../../bridge/bridge.ts'
import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { RunEvent } from '../../../shared/agent-events.ts'
import type { PendingReview } from '../../../shared/reviews.ts'
import { DEMOS, readDemoSettings } from '../address.ts'
import type { FilmRecorder } from './recorder.ts'
import { type TextEdit, withEdits } from './sources.ts'

/**
 * One Luau state serves the whole file. It only compiles: `loadstring` hands back a string when
 * the source has a syntax error, and the sources are not run.
 */
const luau = await LuauState.createAsync()
/**
 * Only the paths are needed, so the pictures are listed but not imported.
 */
const PICTURES = Object.keys(import.meta.glob('../../public/__film/*.jpg'))

beforeEach(() => {
  // Modules keep state between messages, such as which part of a demonstration comes next.
  // Resetting them makes the dynamic import in `open` start afresh in each test.
  vi.resetModules()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  globalThis.__film = globalThis.__arenaCut = globalThis.__demoBigPauseMs = undefined
})

type Answer = (tesselyn: Tesselyn, card: PendingReview) => unknown
type Timed<Event = RunEvent> = Event & { atMs: number }

/**
 * Serves both kinds of card: the same call approves an edit and a plan.
 */
const approve: Answer = (tesselyn, { toolUseID }) => tesselyn.approveReview(toolUseID, { planApproved: true })
const isEnd = ({ type }: RunEvent) => type === 'done' || type === 'error' || type === 'stopped'

/** Loads a page. Each `play` sends a message, answers every card at once and resolves when the run has ended. */
async function open(address: string) {
  const { createDemoApplication } = await import('../application.ts')
  const settings = readDemoSettings(new URLSearchParams(`mock=demo&${address}`))
  const { tesselyn } = createBridges(createDemoApplication({ settings }).raw, { arguments: [], platform: 'win32' })

  async function play(answer = approve) {
    const startedAt = Date.now()
    const events: Timed[] = []
    const unsubscribe = tesselyn.onAgentEvent(({ runId, event }) => {
      events.push({ ...event, atMs: Date.now() - startedAt })
      // The answer is not awaited, so an asynchronous one runs alongside the events that follow.
      if (event.type === 'review-requested') answer(tesselyn, { runId, ...event })
    })
    await tesselyn.run('Anything', 'm', 'agent', undefined, 'chat', undefined, false, 'run')
    // Three steps, in this order. The first timer is the start delay of 300 ms, after which the
    // scenario is imported. An import is no timer, so without waiting for it `runAllTimersAsync`
    // could find nothing to run and return before the scenario had set its first wait.
    await vi.advanceTimersToNextTimerAsync()
    await vi.dynamicImportSettled()
    await vi.runAllTimersAsync()
    unsubscribe()
    const all = <Type extends RunEvent['type']>(type: Type) =>
      events.filter((event) => event.type === type) as Timed<Extract<RunEvent, { type: Type }>>[]
    return { events, all }
  }
  return { tesselyn, play }
}

// These totals pin every wait and every streamed text. Shopbug takes 300 ms to start, 7640 ms up
// to its card and 10,520 ms after it, 18,460 ms in all. With `demoPace=2` the scenario's own time
// doubles, but the 300 ms do not.
test.each([
  ['demo=tycoon', 104_775],
  ['demo=fix', 104_200],
  ['demo=review', 91_025],
  ['demo=subagents', 14_900],
  ['demo=launch&demoPace=2', 300 + 2 * 127_225],
  ['demo=launch&demoPace=2&live', 300 + 2 * 67_225],
  ['demo=shopbug', 300 + 7640 + 10_520],
  ['demo=arena', 252_980],
])('%s is done after %i ms, with a result for every call', async (address, atMs) => {
  const { events, all } = await (await open(address)).play()
  // Matching against an array of one also proves that the run ended only once.
  expect(events.filter(isEnd)).toMatchObject([{ type: 'done', atMs }])
  const idsOf = (type: 'tool-call' | 'tool-result') => all(type).map(({ toolUseId }) => toolUseId)
  // Only the call ids are made unique, so a second result for the same call fails here. Sorting
  // allows for results that arrive in another order than their calls.
  expect(idsOf('tool-result').sort()).toEqual([...new Set(idsOf('tool-call'))].sort())
})

test.each(DEMOS)('%s: its Luau compiles, its edits fit, its cards belong to their calls', async (demo) => {
  const { all } = await (await open(`demo=${demo}`)).play()
  // The latest source of each script by path, so that a later edit is checked against the outcome
  // of earlier ones.
  const scripts = new Map<string, string>()
  const sources: string[] = []

  for (const { name, input, toolUseId } of all('tool-call')) {
    const { code, server_code, client_code, target_file: path = '' } = input as Record<string, string | undefined>
    if (!name.includes('blender')) sources.push(...[code, server_code, client_code].flatMap((source) => source ?? []))
    const { edits } = input as { edits?: TextEdit[] }
    const review = all('review-requested').find(({ toolUseID }) => toolUseID === toolUseId)?.review
    const reviewed = review?.kind === 'edit' ? review : undefined
    // An empty `old_string` means a new script. Otherwise the text comes from an earlier change in
    // this run, or else from the review card. An edit to a script known from neither cannot be
    // checked and is skipped.
    const before = edits?.[0]?.old_string === '' ? '' : (scripts.get(path) ?? reviewed?.oldSource)
    if (!edits || before === undefined) continue

    let after = before
    for (const edit of edits) {
      // Two parts mean exactly one occurrence. `withEdits` replaces the first match and ignores a
      // missing one, so both an ambiguous and a stale `old_string` would otherwise go unnoticed.
      if (after) expect(after.split(edit.old_string), edit.old_string).toHaveLength(2)
      after = withEdits(after, [edit])
    }
    if (reviewed) expect(reviewed).toMatchObject({ oldSource: before, newSource: after })
    // The added line break keeps an unchanged last line from counting as changed. An empty
    // `before` stays empty, so a new script counts no removed line.
    const count = (kind: 'added' | 'removed') =>
      diffLines(before && `${before}\n`, `${after}\n`).reduce((sum, part) => sum + (part[kind] ? part.count : 0), 0)
    const result = all('tool-result').find((one) => one.toolUseId === toolUseId)
    expect(result?.diffStat).toMatchObject({ targetFile: path, added: count('added'), removed: count('removed') })
    scripts.set(path, after)
    sources.push(after)
  }

  const syntaxErrors = sources
    .map((source) => luau.loadstring(source, '=source'))
    .filter((one) => typeof one === 'string')
  expect(syntaxErrors).toEqual([])
  const calls = all('tool-call').map(({ toolUseId }) => toolUseId)
  for (const { toolUseID } of all('review-requested')) expect(calls).toContain(toolUseID)
})

test('launch6 gives its recorder every mark, shows pictures that exist, and plays the follow-up from then on', async () => {
  const recorder: FilmRecorder = { marks: [], offScale: 0.25 }
  globalThis.__film = recorder
  const { play } = await open('demo=launch6')
  const film = await play()
  // The second message in the same chat plays the follow-up, whose marks go to the same recorder.
  const followUp = await play()

  expect(recorder).toMatchObject({ ready: true, endFlag: true })
  expect(recorder.marks?.join(' ')).toBe(
    'thinkingStarts referenceRow planCardAppears planApproved threeWorking pillarsRow wireCard clayCard finalCard tilesCard iconRow hudCard diffOpens approved clickRow bugFound fixApplied retestPasses memorySaved summaryStarts suggestionsShown analyticsRow chartCard answer',
  )
  // An `offScale` of 0.25 shrinks these 38 seconds to 9.5.
  expect((film.all('plan-mode')[0]?.atMs ?? 0) - (film.all('thinking')[0]?.atMs ?? 0)).toBe(38_000 / 4)
  const cards = [...film.all('ui-screenshot'), ...followUp.all('ui-screenshot')]
  expect(cards).toHaveLength(7)
  for (const { screenshotId } of cards) expect(PICTURES).toContain(`../../public/__film/${screenshotId}.jpg`)
})

test('arena announces each cut at the moment from which the film can leave it out', async () => {
  const cuts: [atMs: number, lengthMs: number][] = []
  const { play } = await open('demo=arena')
  const startedAt = Date.now()
  // A setter catches every assignment, where a plain property would keep just the last cut.
  Object.defineProperty(globalThis, '__arenaCut', {
    configurable: true,
    set: (lengthMs) => cuts.push([Date.now() - startedAt, lengthMs]),
  })
  const { all } = await play()
  // Must go before `afterEach`, whose assignment would otherwise call the setter.
  Reflect.deleteProperty(globalThis, '__arenaCut')

  const golem = all('tool-call').find(({ input }) => JSON.stringify(input).includes('Building the Magma Golem and'))
  // The moment of a cut plus its length is where the film resumes. Each sum must meet an event: 4
  // s after the first tool input starts, 200 ms before the golem's call, and the last result.
  expect(cuts.map(([atMs, lengthMs]) => atMs + lengthMs)).toEqual([
    (all('tool-input-start')[0]?.atMs ?? 0) + 4000,
    (golem?.atMs ?? 0) - 200,
    all('tool-result').at(-1)?.atMs,
  ])
})

test.each<[string, Answer]>([
  ['launch6', (tesselyn) => tesselyn.discardPlanDraft('chat')],
  ['arena', (tesselyn, { toolUseID }) => tesselyn.approveReview(toolUseID, { planFeedback: 'Smaller' })],
])('%s builds nothing when its plan is not approved, and starts over with the next message', async (demo, answer) => {
  const { tesselyn, play } = await open(`demo=${demo}`)
  const { events, all } = await play(answer)
  expect(all('tool-result').at(-1)).toMatchObject({ isError: true, preview: 'The user discarded this plan.' })
  expect(all('plan-discarded')).toHaveLength(1)
  expect(events.at(-1)?.type).toBe('done')
  // `reviewPlan` leaves plan mode only on approval, so the chat is still planning and the next
  // message can propose again.
  expect(await tesselyn.getPlanMode('chat')).toBe(true)
  expect((await play()).all('plan-approved')).toHaveLength(1)
})

test('a demonstration acknowledges Stop and plays on; stopping its chat rejects its card', async () => {
  const { play } = await open('demo=shopbug')
  const answers: unknown[] = []
  const { events } = await play(async (tesselyn, { runId }) => {
    answers.push(
      await tesselyn.injectMessage(runId, 'Wait'),
      await tesselyn.stop(runId),
      await tesselyn.stopChat('chat'),
    )
  })
  expect(answers).toEqual([{ injected: false }, { stopped: true }, { stopped: true }])
  // Rejecting the card makes the scenario return early, and `runDemo` then closes the run as
  // `done`, not `stopped`.
  expect(events.slice(-3)).toMatchObject([{ outcome: 'rejected' }, { preview: 'Rejected by user' }, { type: 'done' }])
})

test('a demonstration that does not load ends with one error', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `doMock` is not hoisted and affects later imports only, so it has to come before the message
  // is played.
  vi.doMock('./arena/arena.ts', () => Promise.reject(new Error('offline')))
  const { events } = await (await open('demo=arena')).play()
  vi.doUnmock('./arena/arena.ts')
  expect(events.filter(isEnd)).toMatchObject([{ type: 'error', message: expect.stringContaining('Reload the page') }])
})
