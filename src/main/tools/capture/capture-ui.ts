import { z } from 'zod'
import { errorMessage } from '../../../shared/outcome.ts'
import { runUiLayoutCheck, UI_VIEWPORTS } from '../../capture/ui-layout-check.ts'
import { capturePlayViewport } from '../../capture/viewport.ts'
import { judgeUiScreenshot, VISUAL_TASTE_APPENDIX } from '../../capture/visual-judge.ts'
import type { McpImage } from '../../studio/pictures.ts'
import { withPlay } from '../play-guards.ts'
import { expectedText, type ToolGroup, tool } from '../tool.ts'
import { errorResult, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { captureId } from './capture-id.ts'

export type UiLayoutStatus = 'passed' | 'issues' | 'not-tested' | 'unknown'

/** Told by the report's last line. */
export function uiLayoutStatus(report: string): UiLayoutStatus {
  const line = report.trim().split(/\r?\n/).at(-1) ?? ''
  if (/^UI_CHECK: PASS(?: \(|$)/.test(line)) return 'passed'
  if (/^UI_CHECK: \d+ issue\(s\)/.test(line)) return 'issues'
  return /^UI_CHECK: NOT-TESTED\b/.test(line) ? 'not-tested' : 'unknown'
}

export function combinedUiLayoutStatus(reports: string[]): UiLayoutStatus {
  const statuses = reports.map(uiLayoutStatus)
  return (['issues', 'not-tested', 'unknown'] as const).find((status) => statuses.includes(status)) ?? 'passed'
}

const screenGuiNames = z.array(z.string()).optional()
const waitSeconds = z.number().optional()
const setupCode = z.string().optional()

interface Shot {
  wait_seconds?: number
  setup_code?: string
  screen_gui_names?: string[]
}

const LAYOUT_PASSED =
  'No measured layout problems in this visible state. Check other menu states and test their controls. Use visual_check when available; text-only models can share_ui_screenshot for the user without claiming visual review.'
const LAYOUT_NOT_PASSED =
  'Inspect the reported state and warnings. Fix unintended overflow/overlap, unreadable text and inaccessible controls, then recheck (max 2 fix loops). If NOT-TESTED, open the intended UI state first. Preserve intentional overlays and the requested art direction; no particular font, panel style or button size ratio is required.'

/** The agent looks at the picture itself. */
const selfGrade = ({ base64, mimeType }: McpImage, question: string, note = '') => ({
  content: [
    { type: 'image' as const, data: base64, mimeType },
    {
      type: 'text' as const,
      text: `${note}visual_check: grade this frame against "${question}".
${VISUAL_TASTE_APPENDIX}
Reply PASS or FAIL with concrete issues. If FAIL: fix only those, then check again (max 2 loops). If PASS: stop polishing and call share_ui_screenshot once to show the user.`,
    },
  ],
})

export function uiCaptureTools(toolbox: Toolbox): ToolGroup {
  const { studio, context, withFreshness } = toolbox
  const { chat } = context

  const capture = (studioId: string, kind: 'judge' | 'share', shot: Shot, signal: AbortSignal) =>
    capturePlayViewport(studio, {
      signal,
      studioId,
      captureId: captureId(`${kind}_`),
      waitSeconds: shot.wait_seconds,
      setupCode: shot.setup_code,
      screenGuiNames: shot.screen_gui_names,
    })

  return {
    visual_check: tool({
      description:
        'Visual QA of UI: enters Play if needed, captures one viewport frame and hands you the image to grade against your question, strictly, by what is on screen and not by what you meant to build. independent: true lets a separate judge model grade it instead (text verdict only), useful after rebuilding the same UI twice. Use it after building or significantly changing UI, at most two fix-and-recheck loops. Always a FAIL: clipped overflow without a scrollbar, missing primary hierarchy, muddy translucent secondaries, ornate gold stacks, a glass or action card on a fullscreen landing. To show the finished UI to the user, call share_ui_screenshot once at the end.',
      input: {
        question: z
          .string()
          .describe(
            'What to grade, naming the layout slug, e.g. "main-menu landing: is Play clearly the primary button?" or "shop, sim theme: do all six item cards fit and read well?".',
          ),
        wait_seconds: waitSeconds.describe(
          'Extra delay after Play and setup before the capture, 0-10. Default about 1.5.',
        ),
        setup_code: setupCode.describe(
          'Client Luau run once before the capture, e.g. to open a menu. For the shot only: never persist it as auto-open-on-join in the builder. No EndTest.',
        ),
        screen_gui_names: screenGuiNames.describe(
          'ScreenGui names to keep visible ("Shop" also covers "Shop_*"). The others in PlayerGui are hidden for the shot.',
        ),
        independent: z
          .boolean()
          .optional()
          .describe(
            'false: you get the image. true: a separate judge model grades it and you get only its verdict. Default false.',
          ),
      },
      run: ({ question, independent, ...shot }, signal) =>
        withPlay(toolbox, 'visual_check', signal, async (studioId) => {
          const captured = await capture(studioId, 'judge', shot, signal)
          if (!captured.ok) return errorResult(`visual_check: ${captured.error}`)
          if (!independent) return selfGrade(captured.image, question)

          const { provider, model } = context
          const judged = await judgeUiScreenshot(provider, captured.image, question, { model, signal })
          if (!judged.ok) {
            const reason = judged.error.replace(/\.$/, '')
            const note = `(The judge model failed: ${reason}. Grade it yourself.)\n`
            return selfGrade(captured.image, question, note)
          }
          return textResult(
            `visual_check (judge model: ${judged.model}):\n\n${judged.verdict}\n\nIf FAIL: fix only the listed issues, then visual_check again (max 2 fix loops total). If PASS: stop polishing visuals, then call share_ui_screenshot once to show the user.`,
          )
        }),
    }),

    ui_layout_check: tool({
      description:
        "Measure the currently visible game UI in Play, with no image. Reports OUT, OVERLAP, TEXT, CONTRAST (below 3:1), KEEPOUT, TAP and ZERO findings. Hidden menus stay hidden: open the intended state with real input or setup_code, and check each state separately. Judge each warning in context: intentional overlays and decorations can be valid. Fix real clipping, unreadable text and unusable controls, not the game's chosen style. A PASS covers measured layout in this state only, not interactions or looks. Prefer visual_check when image tools are available. At most two fix-and-check loops; report unresolved issues honestly.",
      input: {
        screen_gui_names: screenGuiNames.describe(
          'ScreenGui names to measure ("Shop" also covers "Shop_*"). Omit to measure every game ScreenGui in PlayerGui.',
        ),
        setup_code: setupCode.describe(
          'Client Luau that opens the intended menu or prepares its state before measuring. Never EndTest.',
        ),
        wait_seconds: waitSeconds.describe('Extra delay after Play and setup before measuring, 0-10. Default 1.'),
        viewports: z
          .array(z.enum(['phone', 'tablet']))
          .optional()
          .describe(
            'Also replay the layout at these sizes (phone 390x844, tablet 820x1180) after the live check. Roblox is mostly phones: pass ["phone"] for any HUD or menu you build.',
          ),
      },
      run: ({ viewports = [], ...check }, signal) =>
        withPlay(toolbox, 'ui_layout_check', signal, async (studioId) => {
          const checked = await runUiLayoutCheck(studio, {
            signal,
            studioId,
            screenGuiNames: check.screen_gui_names,
            setupCode: check.setup_code,
            waitSeconds: check.wait_seconds,
            viewports: viewports.map((name) => UI_VIEWPORTS[name]),
          })
          if (!checked.ok) return errorResult(`ui_layout_check: ${checked.error}`)
          const status = combinedUiLayoutStatus(checked.reports)
          return withFreshness('ui_layout_check', {
            ...textResult(`${checked.report}\n\n${status === 'passed' ? LAYOUT_PASSED : LAYOUT_NOT_PASSED}`),
            structuredContent: { uiLayout: { status } },
          })
        }),
    }),

    ...(chat && {
      share_ui_screenshot: tool({
        description:
          'Show a Play-mode UI screenshot to the user in the chat. You never see the image, only a confirmation. Call it once at the end of a UI task, after your visual_check iterations, or when the user asked to see the result; a repeat in the same turn is rejected. Pass screen_gui_names so that unrelated GUIs are hidden. For menus that need opening pass setup_code (Client Luau, no EndTest); never bake auto-open-on-join into the game for the shot.',
        input: {
          label: expectedText('Caption shown to the user, e.g. "Shop".'),
          screen_gui_names: screenGuiNames.describe(
            'ScreenGui names to keep visible ("X" also covers "X_*"). The other ScreenGuis in PlayerGui are hidden for the shot. Omitted or empty keeps all visible.',
          ),
          builder_script_path: z
            .string()
            .optional()
            .describe('game.-prefixed path of the builder LocalScript, as provenance for the caption.'),
          wait_seconds: waitSeconds.describe('Extra delay before the capture, 0-10. Default about 1.5.'),
          setup_code: setupCode.describe(
            'Client Luau that opens event-triggered UI before the capture, for the shot only. Waits inside it do not delay the shot; wait_seconds does. Never EndTest.',
          ),
        },
        async run({ label, builder_script_path = '', ...shot }, signal) {
          if (chat.hasSharedUiScreenshotThisRun()) {
            return errorResult(
              'share_ui_screenshot already succeeded once this turn — do not call it again. The user already has the screenshot in chat.',
            )
          }
          return withPlay(toolbox, 'share_ui_screenshot', signal, async (studioId) => {
            const captured = await capture(studioId, 'share', shot, signal)
            if (!captured.ok) return errorResult(`share_ui_screenshot: ${captured.error}`)
            const caption = label.trim() || 'UI'
            try {
              await chat.showScreenshot({ label: caption, image: captured.image })
            } catch (cause) {
              return errorResult(`share_ui_screenshot: ${errorMessage(cause)}`)
            }
            chat.markSharedUiScreenshotThisRun()
            const builder = builder_script_path.trim()
            const provenance = builder && ` (builder: ${builder})`
            return textResult(
              `Screenshot shared with the user: "${caption}"${provenance}. Do not call share_ui_screenshot again this turn.`,
            )
          })
        },
      }),
    }),
  }
}
