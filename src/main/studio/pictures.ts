import { fieldsOf, isRecord } from '../../shared/outside-data.ts'

export interface ImageSize {
  width: number
  height: number
}

/** A picture out of a reply of Studio's MCP server. */
export interface McpImage {
  base64: string
  mimeType: string
}

/** The size stands near the start; the rest need not be decoded. */
const HEADER_CHARS = 200_000
const PNG_SIGNATURE = 0x89504e47

const isFrameStart = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

function jpegSize(data: Buffer): ImageSize | undefined {
  let position = 2
  while (position + 9 < data.length) {
    if (data[position] !== 0xff) return undefined
    if (isFrameStart(data.readUInt8(position + 1))) {
      return { height: data.readUInt16BE(position + 5), width: data.readUInt16BE(position + 7) }
    }
    position += 2 + data.readUInt16BE(position + 2)
  }
}

export function imageSizeFromBase64(base64: string, mimeType = 'image/jpeg'): ImageSize | undefined {
  const data = Buffer.from(base64.slice(0, HEADER_CHARS), 'base64')
  if (data.length >= 24 && data.readUInt32BE(0) === PNG_SIGNATURE) {
    return { width: data.readUInt32BE(16), height: data.readUInt32BE(20) }
  }
  if (data.length > 4 && data.readUInt16BE(0) === 0xffd8 && /jpe?g/i.test(mimeType)) return jpegSize(data)
}

/** Tells the model that a capture has the shape of Studio's window, not of a player's screen. */
export function describeCaptureShape(size: ImageSize | undefined): string | undefined {
  if (!size || size.width <= 0 || size.height <= 0) return undefined
  const { width, height } = size
  const ratio = width / height
  let shape = 'close to a normal window shape'
  if (ratio > 2.2) shape = 'very wide: UI and the horizon look stretched sideways compared with a normal 16:9 window'
  if (ratio < 1.2) {
    shape = 'tall or square: much narrower than a normal 16:9 window, so side content may be cut off'
  }
  return `Viewport capture ${width}x${height} (${ratio.toFixed(2)}:1), set by the size of the Studio window; ${shape}. Judge layout against the aspect ratio players will use, not this window.`
}

/** A picture as Studio sent it, in the form in which a tool can pass it on. */
export type ImageBlock = { type: 'image'; data: string; mimeType: string }

export const imageBlocks = (content: unknown[]): ImageBlock[] =>
  content.filter((block): block is ImageBlock => isRecord(block) && block.type === 'image')

/** The first picture that really holds data. */
export function extractMcpImage(content: unknown[]): McpImage | undefined {
  for (const block of content) {
    if (!isRecord(block) || block.type !== 'image') continue
    const source = fieldsOf(block.source)
    const [data, mimeType] = block.data
      ? [block.data, block.mimeType]
      : [source.data, source.media_type ?? source.mimeType]
    if (typeof data === 'string' && data) {
      return { base64: data, mimeType: typeof mimeType === 'string' && mimeType ? mimeType : 'image/png' }
    }
  }
}

/** What is said in place of a picture that shows nothing. */
export const BLANK_PICTURE =
  'The picture has a single colour: the window of Studio is minimised or covered, or the game shows only that just now, as in a fade or on a loading screen. Try once more a few seconds later (by a larger wait_seconds where a tool starts the game itself), or verify numerically (execute_luau / playtest).'

/** How much the values of one colour may differ after compression. */
const COLOR_TOLERANCE = 8

/** Whether the first picture shows nothing. Even an empty place has a sky and a ground. */
export async function isBlankPicture(content: unknown[]): Promise<boolean> {
  const image = extractMcpImage(content)
  if (!image) return false
  try {
    const { default: sharp } = await import('sharp')
    const picture = sharp(Buffer.from(image.base64, 'base64')).removeAlpha().raw()
    const { data, info } = await picture.toBuffer({ resolveWithObject: true })
    return data.every((value, at) => Math.abs(value - (data[at % info.channels] ?? 0)) < COLOR_TOLERANCE)
  } catch (cause) {
    console.warn('[studio] picture not decoded', { cause })
    return false
  }
}
