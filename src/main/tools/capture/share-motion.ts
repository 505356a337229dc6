import { z } from 'zod'
import { capturePlayMotion } from '../../capture/motion.ts'
import { refuseBrokenLuau } from '../broken-luau.ts'
import { withNewGame } from '../play-guards.ts'
import { expectedText, optionalNonZero, tool, worldPoint } from '../tool.ts'
import type { ChatSurface } from '../tool-context.ts'
import { errorResult, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

export const sharePlayMotionTool = (toolbox: Toolbox, chat: ChatSurface) =>
  tool({
    description:
      'Show a short motion capture of a playtest mechanic to the user, as an animated preview in the chat. You never see the frames, only a confirmation. Prefer client_code that fires ReplicatedStorage.__PlaytestCaptureSignal__ with "start" right before the mechanic and "stop" after it. Without client_code about 20 frames are captured after a 2 s warm-up. It always ends with Play stopped. Use it when a still screenshot cannot show the motion.',
    input: {
      label: expectedText('Caption shown to the user, e.g. "Dash ability".'),
      client_code: z
        .string()
        .optional()
        .describe(
          'LocalScript source installed for this capture only. Wait for the character, call :Fire("start") on the capture signal, play the mechanic for at least 2 s, then :Fire("stop"). Never EndTest.',
        ),
      timeout_seconds: optionalNonZero(z.number()).describe(
        'Overall budget for starting Play, waiting and capturing, 4-30. Default 12.',
      ),
      camera_position: worldPoint.describe(
        '[x, y, z] to film from, together with look_at_position. The camera is held there for the clip; the character is not moved.',
      ),
      look_at_position: worldPoint.describe('[x, y, z] the camera points at.'),
    },
    run: ({ label, ...shot }, signal) =>
      withNewGame(toolbox, 'share_play_motion', signal, async (studioId) => {
        const { studio } = toolbox
        const refused = await refuseBrokenLuau({ client_code: shot.client_code ?? '' })
        if (refused) return refused
        const options = { ...shot, signal, saveMotionGif: chat.saveMotionGif }
        const clip = await capturePlayMotion(studio, studioId, options)
        const warning = clip.warning ? ` ${clip.warning}` : ''
        const hint = clip.hint ? ` ${clip.hint}` : ''
        if (!clip.ok) return errorResult(`share_play_motion: ${clip.error}${hint}${warning}`)
        const { motionId, frameCount } = clip
        const caption = label.trim() || 'Motion'
        chat.onUiMotion({ label: caption, motionId, frameCount })
        return textResult(
          `Motion shared with the user: "${caption}" (${frameCount} frames). You never see the frames.${warning}`,
        )
      }),
  })
