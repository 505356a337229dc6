import { z } from 'zod'
import type { RunImage } from '../../../shared/agent-events.ts'
import { toUploadableMime } from '../../../shared/image-types.ts'
import { refuse } from '../../../shared/outcome.ts'
import { isRecord, parseJson, textOf } from '../../../shared/outside-data.ts'
import { cutHead, shorten } from '../../../shared/text.ts'
import { withWindow } from '../play-guards.ts'
import { expectedId, tool } from '../tool.ts'
import { errorResult, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

/** An attachment that Studio can fetch; `index` counts from 1. */
interface PreparedUpload {
  index: number
  url: string
}

const ERROR_MESSAGE = /"simpleErrorMessage"\s*:\s*"((?:[^"\\]|\\.)*)"/

function humanizeUploadFailure(raw: string): string {
  const message = raw.match(ERROR_MESSAGE)?.[1]
  if (message !== undefined) return textOf(parseJson(`"${message}"`)) || message.replaceAll('\\"', '"')
  if (/PublishService|AssetUpload|StatusCode:\s*-1/i.test(raw)) {
    return 'Studio PublishService could not reach Roblox asset upload (check Studio login / network).'
  }
  return shorten(raw, 400)
}

/** Failures are recognised first, since they may hold digits too, such as the id of the request. */
function uploadedId(value: string): string | undefined {
  if (/^\s*(?:error|failed)\b/i.test(value) || value.includes('"simpleErrorMessage"')) return undefined
  return (value.match(/rbxassetid:\/\/(\d+)/i) ?? value.match(/\b(\d{6,})\b/))?.[1]
}

const entryText = (entry: unknown) => (isRecord(entry) ? JSON.stringify(entry) : String(entry ?? ''))

/** Studio returns an object that has an asset id or an error under each address. */
function formatUploadImageResult(text: string, json: unknown, prepared: PreparedUpload[]): string {
  if (!isRecord(json)) return `Error: unexpected upload_image response: ${cutHead(text, 500)}`
  const uploads = prepared.map(({ index, url }) => {
    const value = entryText(json[url])
    const id = uploadedId(value)
    const outcome = id ? `rbxassetid://${id}` : `failed: ${humanizeUploadFailure(value || text)}`
    return { id, line: `attachment ${index} → ${outcome}` }
  })
  const lines = uploads.map(({ line }) => line).join('\n')
  return uploads.some(({ id }) => id)
    ? `${lines}\n\nUse these ids on ImageLabel.Image / ImageButton.Image / Decal.Texture (rbxassetid://…). Do not invent ids.`
    : `Error: upload failed for all attachments.\n${lines}\n\nStudio could not publish the image via your logged-in Studio session. Confirm Studio is signed into a Roblox account that can upload assets, then retry.`
}

export function uploadImageTool(toolbox: Toolbox) {
  const { studio, context, services } = toolbox

  async function register(attachments: RunImage[], index: number) {
    const image = attachments[index - 1]
    if (!image) return refuse(`out of range (1–${attachments.length})`)
    const mime = toUploadableMime(image.mimeType)
    if (!mime) return refuse(`${image.mimeType || 'unknown'} is not uploadable — re-attach as PNG or JPEG`)
    return services.imageServer.registerLocalImage(Buffer.from(image.data, 'base64'), mime)
  }

  return tool({
    description:
      'Publish one or more images that the user attached in this turn to the Roblox asset server through Studio. Returns rbxassetid:// values for ImageLabel.Image, ImageButton.Image or Decal.Texture. Use it only when the place needs a durable id: you already see the pixels. PNG and JPEG only; WebP and GIF must be attached again as PNG or JPEG. Uploads use the Studio login, not a separate OAuth grant. No instance is inserted: set the returned id on properties yourself.',
    input: {
      attachment_indexes: z
        .array(expectedId())
        .min(1)
        .max(5)
        .describe('1-based indexes into the images attached on this user message.'),
    },
    async run({ attachment_indexes }) {
      const attachments = context.getRunAttachments?.() ?? []
      if (attachments.length === 0) {
        return errorResult(
          'No images were attached on this turn. Ask the user to attach a PNG/JPEG (composer +), then call upload_image again.',
        )
      }
      return withWindow(toolbox, 'uploading', async (studioId) => {
        const prepared: PreparedUpload[] = []
        const skipped: string[] = []
        for (const index of new Set(attachment_indexes)) {
          const registered = await register(attachments, index)
          if (registered.ok) prepared.push({ index, url: registered.url })
          else skipped.push(`attachment ${index}: ${registered.error}`)
        }
        if (prepared.length === 0) return errorResult(skipped.join('\n'))

        const reply = await studio.call('upload_image', {
          imagePaths: prepared.map(({ url }) => url),
          studio_id: studioId,
        })
        if (!reply.ok) {
          const also = skipped.length > 0 ? `\n\nAlso: ${skipped.join('; ')}` : ''
          return errorResult(`Studio upload_image failed: ${reply.error}${also}`)
        }
        const summary = formatUploadImageResult(reply.text, reply.json, prepared)
        const skippedNote = skipped.length > 0 ? `\n\nSkipped/failed prep:\n${skipped.join('\n')}` : ''
        return { ...textResult(summary + skippedNote), isError: summary.startsWith('Error') }
      })
    },
  })
}
