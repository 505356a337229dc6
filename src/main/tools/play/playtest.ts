import { z } from 'zod'
import { runOneShotPlaytest } from '../../capture/playtest.ts'
import { refuseBrokenLuau } from '../broken-luau.ts'
import { withNewGame } from '../play-guards.ts'
import { optionalNonZero, tool } from '../tool.ts'
import { errorResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

export const playtestTool = (toolbox: Toolbox) =>
  tool({
    description:
      'One-shot Play with temporary server and client scripts: the console, a geometry lint and optional screenshots, after which Play is stopped and the scripts are removed. Recipes are in the skill `playtesting`. Print named PASS/FAIL assertions and "PLAYTEST_DONE" in each script you supply. The result tells PASSED, FAILED, INCOMPLETE and NOT-TESTED apart: a successful RPC or empty console is not a passing game. Batch related checks, fix the failures, then rerun the affected checks and the core loop. Never call EndTest. Prove real controls with play_input in a manual Play session: calling a handler directly only proves its logic. Lint alone tests neither gameplay nor visual quality. For evidence of what the player sees, set screenshot_on_marker and print "PLAYTEST_SHOT" at the state to inspect; without vision, report visual quality as unverified.',
    input: {
      timeout_seconds: optionalNonZero(z.number()).describe(
        'Seconds in Play, counted once the client runs: 3-120, default 10. Games with a startup phase need longer.',
      ),
      server_code: z
        .string()
        .optional()
        .describe('Luau placed in ServerScriptService for this test only. print() your assertions.'),
      client_code: z
        .string()
        .optional()
        .describe('LocalScript source for client-side checks, or virtual-input logic through UserInputService.'),
      lint: z
        .boolean()
        .optional()
        .describe(
          'World checks are on by default; false skips them. With neither code the run ends as soon as they finish (about 8 s).',
        ),
      screenshot_at_seconds: z
        .array(z.number())
        .max(3)
        .optional()
        .describe(
          'Viewport screenshots at these seconds of Play (counted like timeout_seconds). The images come back with the console output in this same call; no separate Play start.',
        ),
      screenshot_on_marker: z
        .boolean()
        .optional()
        .describe(
          'A screenshot at the moment your code prints "PLAYTEST_SHOT", up to 3: trigger what you want to see, wait a frame or two, then print the marker.',
        ),
    },
    run: ({ screenshot_at_seconds, screenshot_on_marker, ...test }, signal) =>
      withNewGame(toolbox, 'playtest', signal, async (studioId) => {
        const { studio, context, caps, withFreshness } = toolbox
        const { server_code = '', client_code = '' } = test
        // Such a script never starts, and the game would be played for the whole time.
        const refused = await refuseBrokenLuau({ server_code, client_code })
        if (refused) return refused
        const tested = await runOneShotPlaytest(studio, studioId, {
          ...test,
          ...(caps.vision !== false && { screenshot_at_seconds, screenshot_on_marker }),
          signal,
        })
        if (!tested.ok) return errorResult(tested.error)
        context.onShapeEvent?.('playtest_ran')
        const { verification, text, images = [] } = tested
        return withFreshness('playtest', {
          content: [{ type: 'text', text }, ...images],
          structuredContent: { verification },
          isError: verification.status === 'failed' || verification.status === 'incomplete',
        })
      }),
  })
