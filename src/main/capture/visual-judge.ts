import { modelSupportsVision } from '../../shared/models.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { fieldsOf, isRecord } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { networkErrorMessage } from '../network-error.ts'
import type { ProviderEnv } from '../provider.ts'
import type { McpImage } from '../studio/pictures.ts'

const DEFAULT_JUDGE_MODEL = 'google/gemini-2.5-flash'
const JUDGE_TIMEOUT_MS = 60_000

const JUDGE_SYSTEM = `You are an independent visual quality judge for the UI of Roblox experiences. You receive one Play-mode screenshot and answer in text only.

Answer in exactly this form: a first line "PASS" or "FAIL", then the defects you found as bullet points, or "none" when it passes.

Grade these points:
- Important UI stays out of the engine's top-left keep-out zone (about 0 to 350 px across and 0 to 70 px down).
- No elements overlap, and no control that should show is invisible or has no size.
- No large empty band below a panel's content.
- Contrast is readable, no text is clipped and buttons look clickable. Barren grey-on-grey product UI is a FAIL.
- A primary Play, Start or Continue button is clearly larger than the secondary menu buttons. A stack of menu buttons of equal height is a FAIL.
- Secondary buttons are readable on their backdrop.
- Ornate decoration (stacked gold rims, crests, sunbursts, glow on every control) is a FAIL unless the question asks for it.
- On a full-screen landing, title, play or main menu, a bordered card around the menu buttons is a FAIL.
- The layout matches what the question describes.
- When expected UI is absent, answer "FAIL" with "No UI visible".
- Content cut off by its panel without a usable scroll bar is a FAIL.

Ignore Studio's capture chrome: Freecam gizmos, capture overlays, viewport debug widgets and CoreGui overlays.
Be strict and concrete. Invent nothing, do not praise, never return the image, and do not describe pixels beyond the defects.`

/** Also stands in the question when the agent grades a picture itself. */
export const VISUAL_TASTE_APPENDIX =
  'Also check: the primary Play or Start button is clearly larger than the secondaries; secondaries are opaque or nearly so on dark backdrops; there is no ornate gold or sunburst chrome; and title, play or landing screens have no bordered glass or action card around the menu, because the screen is the panel.'

/** The words of a model's reply, whatever else it holds. */
function extractAssistantText(reply: unknown): string {
  const content = fieldsOf(reply).content
  if (typeof content === 'string') return content
  if (!Array.isArray(content)) return ''
  return content
    .filter((block) => isRecord(block) && block.type === 'text' && typeof block.text === 'string')
    .map((block) => block.text)
    .join('\n')
}

const requestBody = (model: string, image: McpImage, question: string) => ({
  model,
  max_tokens: 800,
  system: JUDGE_SYSTEM,
  messages: [
    {
      role: 'user',
      content: [
        {
          type: 'image',
          source: { type: 'base64', media_type: image.mimeType || 'image/png', data: image.base64 },
        },
        {
          type: 'text',
          text: `Review this play-mode UI frame.\n\nQuestion / intended UI:\n${question.trim()}\n\n${VISUAL_TASTE_APPENDIX}`,
        },
      ],
    },
  ],
})

interface JudgeOptions {
  model?: string
  signal?: AbortSignal
  fetch?: typeof globalThis.fetch
}

/** Asks a model that did not build the UI. It sees the picture and the question, nothing of the chat. */
export async function judgeUiScreenshot(
  { baseUrl, authToken }: ProviderEnv,
  image: McpImage,
  question: string,
  { model: wantedModel, signal, fetch = globalThis.fetch }: JudgeOptions = {},
): Promise<Outcome<{ verdict: string; model: string }>> {
  if (!authToken) return refuse('No API key configured; cannot run visual_check judge.')
  const model = wantedModel?.trim() || process.env.TESSELYN_UI_JUDGE_MODEL?.trim() || DEFAULT_JUDGE_MODEL
  if (!modelSupportsVision(model)) return refuse('The judge model cannot read images.')

  // Held in a variable: Node 20 may garbage-collect a time-out signal that only AbortSignal.any refers to.
  const timeout = AbortSignal.timeout(JUDGE_TIMEOUT_MS)
  let status: number
  let body: string
  try {
    const reply = await fetch(`${baseUrl.replace(/\/+$/, '')}/v1/messages`, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        authorization: `Bearer ${authToken}`,
        'anthropic-version': '2023-06-01',
      },
      body: JSON.stringify(requestBody(model, image, question)),
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
    })
    status = reply.status
    body = await reply.text()
  } catch (cause) {
    return refuse(`visual_check judge request failed: ${networkErrorMessage(cause)}`)
  }
  if (status < 200 || status > 299) return refuse(`visual_check judge HTTP ${status}: ${cutHead(body, 500)}`)
  try {
    const verdict = extractAssistantText(JSON.parse(body)).trim()
    return verdict ? { ok: true, verdict, model } : refuse('visual_check judge returned an empty verdict.')
  } catch {
    return refuse(`visual_check judge returned non-JSON: ${cutHead(body, 300)}`)
  }
}
