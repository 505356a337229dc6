import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'
import { inPlayView, SHOWS_PLAYERS_VIEW } from '../../capture/play-view.ts'
import { captureViewport } from '../../capture/viewport.ts'
import { describeCaptureShape, imageBlocks, imageSizeFromBase64 } from '../../studio/pictures.ts'
import { isPlayState, isStudioTimeout, type StudioFailure } from '../../studio/result.ts'
import { withPlay, withWindow } from '../play-guards.ts'
import { type ToolGroup, tool, worldPoint } from '../tool.ts'
import { errorResult, studioError, toToolResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { captureId } from './capture-id.ts'
import { uiCaptureTools } from './capture-ui.ts'
import { sharePlayMotionTool } from './share-motion.ts'

const oneSided = (given: string, missing: string) =>
  errorResult(
    `${given} needs ${missing}: pass both as [x, y, z] world coordinates (where to shoot from and the point to face), or omit both to use the current camera.`,
  )

/** Studio waits long for a picture that its covered window never draws. */
function captureError(failure: StudioFailure, isPlaying: boolean): string {
  const { error } = failure
  if (!isStudioTimeout(failure) && !/target is closed|ScreenCaptureTool/i.test(error)) return studioError(failure)
  return `The viewport capture did not complete${isPlaying ? ' (Studio is in Play)' : ''}. Do not retry it in a loop. Try once from Edit mode (stop Play first), or verify with playtest / execute_luau readings instead. (${error})`
}

export function captureTools(toolbox: Toolbox): ToolGroup {
  const { chat } = toolbox.context
  return {
    screen_capture: tool({
      description:
        'Screenshot the Studio viewport for 3D, world, placement and lighting checks, in Edit or during Play. The image enters your own context and is expensive, so frame the shot: camera_position and look_at_position (both, world coordinates). That works in Play too: the player camera is moved for the shot and then restored. After a visual change (lighting, build, placement) look at it before you call the work done. For UI checks use visual_check; to show UI to the user use share_ui_screenshot.',
      input: {
        purpose: z
          .string()
          .optional()
          .describe(
            'Short reason: "world", "placement" or "debug". There is no UI purpose — use visual_check instead.',
          ),
        camera_position: worldPoint.describe('[x, y, z] to shoot from. Always together with look_at_position.'),
        look_at_position: worldPoint.describe(
          '[x, y, z] to point the camera at. Required whenever camera_position is given.',
        ),
      },
      async run({ camera_position, look_at_position }, signal) {
        if (camera_position && !look_at_position) return oneSided('camera_position', 'look_at_position')
        if (look_at_position && !camera_position) return oneSided('look_at_position', 'camera_position')
        const frame = camera_position && look_at_position && { camera_position, look_at_position }

        const capture = async (studio_id: string): Promise<CallToolResult> => {
          const studio = toolbox.studio.forWindow(studio_id)
          const input = { capture_id: captureId(), studio_id }
          const { state } = frame ? await studio.getStudioState() : {}
          // Studio frames a shot only in Edit; in Play the player's own camera moves.
          const playFrame = state && isPlayState(state) ? frame : undefined
          const takePicture = () => captureViewport(studio, { ...input, ...(playFrame ? {} : frame) })
          const taken = playFrame
            ? await inPlayView(studio, playFrame, takePicture)
            : { ok: true as const, result: await studio.nextView(takePicture), isShown: true }
          if (!taken.ok) return errorResult(`Could not set the Play camera: ${taken.error}`)
          const { result, content } = taken.result
          if (!result.ok) return errorResult(captureError(result, playFrame !== undefined))

          const images = imageBlocks(content)
          const [first] = images
          if (!first) return toToolResult(result)
          const shape = describeCaptureShape(imageSizeFromBase64(first.data, first.mimeType))
          const notes = [
            ...(taken.isShown ? [] : [`This picture ${SHOWS_PLAYERS_VIEW} Stop Play to choose the view in Edit.`]),
            ...(shape ? [shape] : []),
          ]
          return { content: [...images, ...notes.map((text) => ({ type: 'text' as const, text }))] }
        }
        // Without a frame it shows what Studio shows now, which may be another agent's test.
        return frame ? withPlay(toolbox, 'capturing', signal, capture) : withWindow(toolbox, 'capturing', capture)
      },
    }),

    ...uiCaptureTools(toolbox),
    ...(chat && { share_play_motion: sharePlayMotionTool(toolbox, chat) }),
  }
}
