import { clamp } from '../../shared/numbers.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { sleep } from '../../shared/timing.ts'
import type { StudioLink } from '../studio/client.ts'
import { returnedString } from '../studio/luau.ts'
import { inOwnPlay, isGameRunning, type OwnPlayOptions } from './own-play.ts'
import { buildUiLayoutCheckCode, type UiViewport } from './ui-layout-luau.ts'

export const UI_VIEWPORTS = {
  phone: { label: 'phone 390x844', width: 390, height: 844 },
  tablet: { label: 'tablet 820x1180', width: 820, height: 1180 },
} as const satisfies Record<string, UiViewport>

const MAX_SETTLE_SECONDS = 10

export interface UiLayoutCheck extends OwnPlayOptions {
  /** All screens when left out. */
  screenGuiNames?: string[]
  /** Luau that opens the state to be measured. */
  setupCode?: string
  waitSeconds?: number
  viewports?: UiViewport[]
}

/** The live report first, then one for each viewport. */
export type UiLayoutCheckResult = Outcome<{ report: string; reports: string[] }>

const stopped = () => refuse('The run was stopped, so layout measurement was not continued.')

const reportIn = (reply: string) => returnedString(reply).trim()

/** Measures the UI of the running game; Play that it has to start, it also stops. */
export async function runUiLayoutCheck(client: StudioLink, check: UiLayoutCheck): Promise<UiLayoutCheckResult> {
  const { studioId, signal } = check
  const studio = client.forWindow(studioId)
  const measure = () => measureScreens(studio, check)

  if (signal?.aborted) return stopped()
  const { state } = await studio.getStudioState()
  if (signal?.aborted) return stopped()
  if (isGameRunning(state)) return measure()
  if (!state?.availableDataModels.includes('Edit')) {
    return refuse('Studio mode could not be confirmed. Reconnect before checking the layout.')
  }
  const played = await inOwnPlay(studio, check, measure)
  if (!played.ok) return played
  if (played.stopError === undefined) return played.result
  return refuse(`Layout check could not finish cleanup: ${played.stopError}. Stop Play in Studio before continuing.`)
}

async function measureScreens(studio: StudioLink, check: UiLayoutCheck): Promise<UiLayoutCheckResult> {
  const { screenGuiNames, setupCode, waitSeconds = 1, viewports = [], signal, sleep: pause = sleep } = check
  const inClient = (code: string) => studio.call('execute_luau', { code, datamodel_type: 'Client' })

  if (signal?.aborted) return stopped()
  if (setupCode?.trim()) {
    const setUp = await inClient(setupCode)
    if (!setUp.ok) return refuse(`setup_code failed: ${setUp.error}`)
  }
  await pause(Math.round(clamp(waitSeconds, 0, MAX_SETTLE_SECONDS) * 1000), signal)
  if (signal?.aborted) return stopped()

  const live = await inClient(buildUiLayoutCheckCode(screenGuiNames))
  if (!live.ok) return refuse(`layout measurement failed: ${live.error}`)
  const reports = [reportIn(live.text)]
  for (const viewport of viewports) {
    if (signal?.aborted) return stopped()
    const replay = await inClient(buildUiLayoutCheckCode(screenGuiNames, viewport))
    reports.push(
      replay.ok ? reportIn(replay.text) : `UI_CHECK: NOT-TESTED (${viewport.label} replay failed: ${replay.error})`,
    )
  }
  return { ok: true, report: reports.join('\n\n'), reports }
}
