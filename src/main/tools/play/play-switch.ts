import { sleep } from '../../../shared/timing.ts'
import { failedResult, isWindowRefusal, okResult, type StudioResult } from '../../studio/result.ts'

const EDIT_WAIT_MS = 10_000
const EDIT_POLL_MS = 1000

const ASK_USER_PLAY_STOP =
  'Studio did not accept the Play change. Do not keep retrying: ask the user to press Play and then Stop once in Studio (this resets it), then try again.'

export interface PlayControl {
  setPlay(isStart: boolean): Promise<StudioResult>
  /** Undefined when Studio's mode is not known. */
  inEdit(): Promise<boolean | undefined>
  aborted?(): boolean
  sleep?(ms: number): Promise<void>
}

/** True once Studio reports Edit mode. A stopped run asks only once. */
export async function waitForEdit(
  { inEdit, aborted, sleep: pause = sleep }: PlayControl,
  ms = EDIT_WAIT_MS,
  pollMs = EDIT_POLL_MS,
): Promise<boolean> {
  for (let waitedMs = 0; ; waitedMs += pollMs) {
    if (await inEdit()) return true
    if (aborted?.() || waitedMs >= ms) return false
    await pause(pollMs)
  }
}

/** Starts or stops Play. A start that Studio refuses while it is still in Edit gets a second chance. */
export async function sequencedPlay(control: PlayControl, isStart: boolean): Promise<StudioResult> {
  const first = await control.setPlay(isStart)
  // Where there is no such window, the user has nothing to press Play in.
  if (!first.ok && isWindowRefusal(first.error)) return first
  if (!isStart) {
    if (await waitForEdit(control)) return first.ok ? first : okResult('Game Stopped')
    const error = `Stop was sent but Studio did not report Edit mode within 10s. ${ASK_USER_PLAY_STOP}`
    return failedResult('text', error, first.raw)
  }
  if (first.ok) return first
  // The call may fail and the game start all the same.
  if ((await control.inEdit()) === false) return okResult('Game Started')

  const refused = ({ error, raw }: StudioResult & { ok: false }) =>
    failedResult('text', `${error}. ${ASK_USER_PLAY_STOP}`, raw)
  if (control.aborted?.() || !(await waitForEdit(control))) return refused(first)
  const second = await control.setPlay(true)
  if (!second.ok) return refused(second)
  return { ...second, text: `${second.text}\n(The first start was refused; it started on the second try.)` }
}
