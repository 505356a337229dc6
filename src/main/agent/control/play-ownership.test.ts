import { beforeEach, expect, test, vi } from 'vitest'
import { STUDIO_TOOL_NAMES as names } from '../../../shared/tool-names.ts'
import type { ActiveRun } from '../core-state.ts'
import { EDIT, userControl } from './control-fixture.ts'
import type { PlayOwner } from './play-ownership.ts'

let control: Awaited<ReturnType<typeof userControl>>
let run: ActiveRun
let other: ActiveRun

beforeEach(async () => {
  control = await userControl()
  run = control.startRun('chat')
  other = control.startRun('other')
})

const START = { is_start: true }
const isBlocked = (who = other) => control.play.playModeConflict(who, names.editScript)
const settled = () => new Promise((next) => setTimeout(next, 5))

async function startPlay(owner: PlayOwner = run) {
  control.play.markPlayModeIfNeeded(owner, names.startStopPlay, START)
  await control.state.studio?.call('start_stop_play', { ...START, studio_id: 'w1' })
  expect(control.studio.mode).toBe('Play')
}

function end(ended: ActiveRun) {
  control.state.runs.delete(ended.id)
  control.play.runEnded(ended)
}

/** A Play tool of the run that works until told to stop. */
function playTool(of = run) {
  let finish = () => {}
  const work = new Promise<string>((done) => {
    finish = () => done('played')
  })
  const answer = control.play.wrapHandler(
    of,
    'playtest',
    () => work,
    (message) => message,
  )()
  return { finish, answer }
}

test('the session of another agent holds Play while its tools use it or its game runs', async () => {
  const session = { id: 'outside', windowId: 'w1', end: async () => {} }
  control.play.markPlayModeIfNeeded(session, names.playtest, {})
  const tested = control.play.whilePlayIsUsed(session, settled)
  expect([control.play.isFree(), isBlocked()]).toEqual([false, true])
  await tested
  expect([control.play.isFree(), isBlocked()]).toEqual([true, false])

  await startPlay(session)
  expect(isBlocked()).toBe(true)
  // The user presses Stop.
  control.studio.mode = 'Edit'
  await control.state.studio?.getStudioState()
  await vi.waitFor(() => expect(isBlocked()).toBe(false))
})

test.each([
  ['was there before', async () => {}],
  [
    'followed on the one of the run',
    async () => {
      await startPlay()
      control.studio.mode = 'Edit'
      await control.state.studio?.forWindow('w1').getStudioState()
    },
  ],
])('a game of the user that %s goes on when the run ends', async (_, before) => {
  await before()
  control.studio.mode = 'Play'
  control.play.markPlayModeIfNeeded(run, names.visualCheck, {})
  end(run)
  await vi.waitFor(() => expect(isBlocked()).toBe(false))
  expect(control.studio.mode).toBe('Play')
})

test.each([
  [names.startStopPlay, START, true],
  [names.startStopPlay, { is_start: false }, false],
  [names.playtest, {}, true],
  [names.visualCheck, {}, true],
  [names.playInput, {}, false],
])('%s with %j takes Play: %s', (name, input, takes) => {
  control.play.markPlayModeIfNeeded(run, name, input)
  expect(isBlocked()).toBe(takes)
  expect(isBlocked(run)).toBe(false)
  expect(control.play.playModeConflict(other, names.scriptRead)).toBe(false)
})

test('a game that was started unasked is not stopped by the edit of another chat', async () => {
  control.granted.add('execute').add('edit')
  const start = control.call(run, names.startStopPlay, START)
  expect(await start.outcome()).toBe('runs')
  expect(control.outcomes).toEqual([`${start.id} auto`])
  control.studio.mode = 'Play'
  expect(await control.call(other, names.editScript, EDIT).outcome()).toBe('refused')
  expect(control.studio.mode).toBe('Play')
})

test('a run that stopped Play itself gives it back once its Play tools are done', async () => {
  await startPlay()
  const { finish, answer } = playTool()
  control.play.released(run)
  expect(isBlocked()).toBe(true)
  finish()
  expect(await answer).toBe('played')
  control.play.released(other)
  expect(isBlocked()).toBe(true)
  control.play.released(run)
  expect(isBlocked()).toBe(false)
})

test('Play ends with its run, but never under a tool that still uses it', async () => {
  await startPlay()
  const { finish } = playTool()
  end(run)
  await settled()
  expect(control.studio.mode).toBe('Play')
  expect(isBlocked()).toBe(true)
  finish()
  await vi.waitFor(() => expect(isBlocked()).toBe(false))
  expect(control.studio.mode).toBe('Edit')
})

test('Play ends where it was started, whatever window other chats work in, or with its window', async () => {
  control.studio.windows = ['w1', 'w2']
  await startPlay()
  control.studio.active = 'w2'
  end(run)
  await vi.waitFor(() => expect(isBlocked()).toBe(false))
  expect(control.studio.mode).toBe('Edit')

  control.play.markPlayModeIfNeeded(run, names.playtest, {})
  control.studio.windows = ['w2']
  expect(await control.play.exitStudioPlay()).toEqual({ ok: true })
})

test('Play ends also when the link is replaced meanwhile', async () => {
  await startPlay()
  control.studio.meanwhile = () => {
    control.state.studio = undefined
  }
  end(run)
  await control.play.giveBack()
  expect(control.studio.mode).toBe('Edit')
  expect(isBlocked()).toBe(false)
})

test('until Studio confirms that Play has ended, no other run changes the place', async () => {
  await startPlay()
  control.studio.answers = false
  end(run)
  await settled()
  expect(isBlocked()).toBe(true)
  expect(await control.play.exitStudioPlay()).toMatchObject({
    ok: false,
    error: expect.stringMatching(/could not confirm Edit/),
  })
  expect(isBlocked()).toBe(true)
  control.studio.answers = true
  expect(await control.play.exitStudioPlay()).toEqual({ ok: true })
  expect(control.studio.mode).toBe('Edit')
  expect(isBlocked()).toBe(false)
})

test.each([
  ['came back in Edit', { mode: 'Edit' }],
  ['came back without that window', { windows: ['w2'], active: 'w2' }],
  ['still plays', {}],
])('Play that could not be ended is over once Studio responds and %s', async (_, studio) => {
  await startPlay()
  control.studio.answers = false
  end(run)
  await settled()
  control.play.endLeftBehindGame()
  await settled()
  expect(isBlocked()).toBe(true)
  Object.assign(control.studio, { answers: true, ...studio })
  control.play.endLeftBehindGame()
  await vi.waitFor(() => expect(isBlocked()).toBe(false))
  if (control.studio.windows.includes('w1')) expect(control.studio.mode).toBe('Edit')
})

test('changes wait for the end of a game that was stopped, but not for a Studio that hangs', async () => {
  const card = await control.waiting(other, names.editScript, EDIT)
  await startPlay()
  const { finish } = playTool()
  control.state.stop('user', run.id)
  const next = control.startRun('next')
  control.granted.add('edit')
  const change = control.call(next, names.editScript, EDIT).outcome()
  const approval = control.cards.approveReview(card.id)
  await settled()
  end(run)
  finish()
  expect(await change).toBe('runs')
  expect(await approval).toEqual({ ok: true })
  expect(control.studio.mode).toBe('Edit')

  await startPlay(next)
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  control.studio.isBusy = true
  end(next)
  const refused = control.call(other, names.editScript, EDIT).outcome()
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(await refused).toBe('refused')
})

test('leaving Play stops its run and holds everybody off meanwhile', async () => {
  await startPlay()
  const leaving = control.play.exitStudioPlay()
  expect(control.play.exitStudioPlay()).toBe(leaving)
  expect([isBlocked(run), isBlocked()]).toEqual([true, true])
  expect(await playTool(other).answer).toBe('This run has stopped. Play was not started.')
  expect(await leaving).toEqual({ ok: true })
  expect(run.abort.signal.reason).toBe('user')
  expect(other.abort.signal.aborted).toBe(false)
  expect(await playTool(run).answer).toBe('This run has stopped. Play was not started.')
  expect(isBlocked()).toBe(false)
})

test('a session of another agent is ended its own way', async () => {
  const end = vi.fn(async () => {})
  await startPlay({ id: 'external-1', windowId: 'w1', end })
  expect(await control.play.exitStudioPlay()).toEqual({ ok: true })
  expect(end).toHaveBeenCalledOnce()
  expect(isBlocked()).toBe(false)
})

test('a game that the user started is left, too', async () => {
  control.studio.mode = 'Play'
  control.studio.answers = false
  expect(await control.play.exitStudioPlay()).toMatchObject({
    ok: false,
    error: expect.stringMatching(/could not be confirmed/),
  })
  control.studio.answers = true
  expect(await control.play.exitStudioPlay()).toEqual({ ok: true })
  expect(control.studio.mode).toBe('Edit')
})

test('without a Studio there is no Play to leave', async () => {
  control.state.studio = undefined
  expect(await control.play.exitStudioPlay()).toEqual({ ok: false, error: 'Studio is not connected.' })
})
