import { clamp } from '../../shared/numbers.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { sleep } from '../../shared/timing.ts'
import type { StudioLink } from '../studio/client.ts'
import { returnedString } from '../studio/luau.ts'
import { BLANK_PICTURE, extractMcpImage, type McpImage } from '../studio/pictures.ts'
import { RUN_STOPPED_NO_PLAY } from '../studio/play-change.ts'
import { inOwnPlay, isGameRunning, type OwnPlayOptions } from './own-play.ts'
import {
  buildFindScreenGuisCode,
  buildFocusScreenGuisCode,
  buildHideCaptureChromeCode,
  RESTORE_CAPTURE_CHROME_CODE,
  RESTORE_SCREEN_GUIS_CODE,
  SCREENS_MISSING,
} from './viewport-luau.ts'

const CAPTURE_TIMEOUT_MS = 20_000

const DEFAULT_WAIT_SECONDS = 1.5
const MAX_WAIT_SECONDS = 10

export interface ViewportCaptureOptions extends OwnPlayOptions {
  captureId: string
  /** Luau that brings the game into the state to be seen. */
  setupCode?: string
  waitSeconds?: number
  /** All screens stay visible when there is none. */
  screenGuiNames?: string[]
}

export type ViewportCapture = Outcome<{ image: McpImage }>

/** Studio could not take the picture because its window was not in front. */
const isStudioFocusError = (message: string): boolean =>
  /\b(?:focus(?:ed)?|gui|viewport|active studio|studio window|not active)\b/i.test(message)

/** The window may be in front the next moment, so such a picture is tried once more. */
export async function captureViewport(studio: StudioLink, input: Record<string, unknown>) {
  const take = () => studio.callWithContent('screen_capture', input, { timeout: CAPTURE_TIMEOUT_MS })
  const taken = await take()
  if (taken.result.ok || taken.result.error === BLANK_PICTURE) return taken
  return isStudioFocusError(taken.result.error) ? take() : taken
}

/** Takes one picture of the running game and puts back all that it changed, Play included. */
export async function capturePlayViewport(
  client: StudioLink,
  options: ViewportCaptureOptions,
): Promise<ViewportCapture> {
  const studio = client.forWindow(options.studioId)
  const capture = () => captureRunningGame(studio, options)

  const { state } = await studio.getStudioState()
  if (isGameRunning(state)) return capture()
  if (options.signal?.aborted) return refuse(RUN_STOPPED_NO_PLAY)
  const played = await inOwnPlay(studio, options, capture)
  return played.ok ? played.result : played
}

async function captureRunningGame(studio: StudioLink, options: ViewportCaptureOptions): Promise<ViewportCapture> {
  const { setupCode, waitSeconds = DEFAULT_WAIT_SECONDS, signal, sleep: pause = sleep } = options
  const inClient = (code: string, isRepeatable = true) =>
    studio.call('execute_luau', { code, datamodel_type: 'Client' }, { isRepeatable })
  const names = (options.screenGuiNames ?? []).map((name) => name.trim()).filter(Boolean)

  if (setupCode?.trim()) {
    const setUp = await inClient(setupCode, false)
    if (!setUp.ok) return refuse(`setup_code failed: ${setUp.error}`)
  }

  /** Scripts of the game may make their screens only during the wait, so their names are looked up after it. */
  async function captureScreens(): Promise<ViewportCapture> {
    if (signal?.aborted) return refuse('The run was stopped, so no picture was taken.')
    const found = names.length > 0 ? await inClient(buildFindScreenGuisCode(names)) : undefined
    const reply = found?.ok ? returnedString(found.text) : ''
    if (!reply.startsWith(SCREENS_MISSING)) return takePicture(studio, options)
    const others = reply.slice(SCREENS_MISSING.length) || 'none'
    return refuse(
      `PlayerGui has no ScreenGui named ${names.join(' or ')}, so the picture would show no UI. It has: ${others}.`,
    )
  }

  if (names.length > 0) {
    const focused = await inClient(buildFocusScreenGuisCode(names))
    if (!focused.ok) return refuse(`ScreenGui focus failed: ${focused.error}`)
  }
  const hidden = await inClient(buildHideCaptureChromeCode())

  await pause(Math.round(clamp(waitSeconds, 0, MAX_WAIT_SECONDS) * 1000), signal)
  const captured = await captureScreens()

  // Undone in reverse order, so that a screen which both steps have hidden ends as it was.
  if (hidden.ok) await inClient(RESTORE_CAPTURE_CHROME_CODE)
  if (names.length > 0) await inClient(RESTORE_SCREEN_GUIS_CODE)
  return captured
}

async function takePicture(
  studio: StudioLink,
  { captureId, studioId }: ViewportCaptureOptions,
): Promise<ViewportCapture> {
  const { result, content } = await captureViewport(studio, { capture_id: captureId, studio_id: studioId })
  if (!result.ok) return refuse(`capture failed: ${result.error}`)
  const image = extractMcpImage(content)
  return image ? { ok: true, image } : refuse('Studio returned no image block from screen_capture.')
}
