/*
 * Turns a stored chat into a file among the downloads, in one of two forms. The export loads the
 * record through the bridge, builds the text for the wanted extension and hands it over with a
 * name made from the title. Markdown keeps only the spoken messages. The encrypted form first
 * gathers the pictures, then zips the JSON, encrypts it with a fresh AES key and wraps that key
 * with the RSA public key.
 */
import type { Tesselyn } from '../../bridge/tesselyn.ts'
import { EXPORT_PUBLIC_KEY } from '../../shared/build-settings.ts'
import type { ChatRecord } from '../../shared/chats.ts'
import { errorMessage, type Outcome, refuse } from '../../shared/outcome.ts'
import { tesselyn } from '../base/bridges.ts'

/**
 * Goes out as `kid` beside the wrapped key. Nothing derives it from the public key, so a change of
 * one needs a change of the other.
 */
const EXPORT_KEY_ID = 'ce1'
/** More bytes than this at once would overflow the arguments of a call. */
const BASE64_SLICE_BYTES = 32_768

/**
 * A role that is missing here, such as a tool call, has no speaker, and its message is dropped.
 */
const SPEAKERS = new Map([
  ['user', 'You'],
  ['assistant', 'Orvane'],
])

/**
 * Takes out a reference that stands first on its line, with the blanks around it and the line
 * break after it. One in the middle of a sentence stays.
 */
const stripPlanRefs = (text: string) => text.replace(/^[ \t]*<plan_ref\b[^>]*\/>[ \t]*(?:\r?\n)?/gm, '')

/** What the user and the agent said to each other, without the work in between. */
export function buildMarkdownChatExport({ title, projectName, createdAt, messages }: ChatRecord): string {
  const said = messages.flatMap(({ role, text, parentToolUseId }) => {
    const speaker = SPEAKERS.get(role)
    // Undefined, false and an empty string all mean that the message gives neither heading nor
    // words. Messages with a parent tool use are dropped whatever their role.
    const words = speaker && !parentToolUseId && stripPlanRefs(text).trim()
    return words ? [`## ${speaker}`, words] : []
  })
  // The day is the one in UTC. An empty project name goes together with its separator.
  const origin = [projectName, new Date(createdAt).toISOString().slice(0, 10)].filter(Boolean).join(' · ')
  return `${[`# ${title.trim() || 'Chat'}`, origin, ...said].join('\n\n')}\n`
}

/** By id; what cannot be read any more is left out. */
async function readAll<Value>(ids: (string | undefined)[], read: (id: string) => Promise<Value | null>) {
  // An id that several messages share is read once.
  const wanted = [...new Set(ids)].filter((id) => id !== undefined)
  // Each read catches its own failure; otherwise one unreadable picture would reject the whole
  // export.
  const answers = await Promise.all(wanted.map(async (id) => [id, await read(id).catch(() => null)] as const))
  // An empty array is truthy, so lists are judged by their length.
  return Object.fromEntries(answers.filter(([, value]) => (Array.isArray(value) ? value.length > 0 : value)))
}

async function collectImages(bridge: Tesselyn, { messages }: ChatRecord) {
  const imageIds = messages.flatMap(({ attachments = [], seenImages = [], screenshotId }) => [
    ...[...attachments, ...seenImages].map(({ id }) => id),
    screenshotId,
  ])
  const motionIds = messages.map(({ motionId }) => motionId)
  const [images, motions] = await Promise.all([
    readAll(imageIds, (id) => bridge.getUiScreenshotDataUrl(id)),
    readAll(motionIds, (id) => bridge.getMotionFrameDataUrls(id)),
  ])
  return { images, motions }
}

function b64(buffer: ArrayBuffer): string {
  const bytes = new Uint8Array(buffer)
  let binary = ''
  // 70,000 bytes go in slices of 32,768, 32,768 and 4,464. The encoding runs once over the joined
  // string, so a slice need not end on a multiple of three.
  for (let start = 0; start < bytes.length; start += BASE64_SLICE_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(start, start + BASE64_SLICE_BYTES))
  }
  return btoa(binary)
}

const unb64 = (text: string) => Uint8Array.from(atob(text), (char) => char.charCodeAt(0))

const gzip = (text: string) =>
  new Response(new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))).arrayBuffer()

/** The whole chat with its pictures, readable only with the private half of `publicKey` (base64 of its SPKI form). */
export async function buildEncryptedChatExport(bridge: Tesselyn, chat: ChatRecord, publicKey: string): Promise<string> {
  const document = {
    format: 'orvane-chat-export',
    version: 1,
    exportedAt: new Date().toISOString(),
    appVersion: bridge.version,
    chat,
    ...(await collectImages(bridge, chat)),
  }
  const { subtle } = crypto
  // The key must be extractable, because wrapping it exports its raw bytes.
  const contentKey = await subtle.generateKey({ name: 'AES-GCM', length: 256 }, true, ['encrypt'])
  // AES-GCM must not meet the same iv twice under one key; here both are new for each export.
  const iv = crypto.getRandomValues(new Uint8Array(12))
  // Zipping has to come first, since encrypted bytes no longer compress.
  const ciphertext = await subtle.encrypt({ name: 'AES-GCM', iv }, contentKey, await gzip(JSON.stringify(document)))
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256' }
  const recipient = await subtle.importKey('spki', unb64(publicKey), rsa, false, ['wrapKey'])
  return JSON.stringify({
    orvaneChatExport: 1,
    kid: EXPORT_KEY_ID,
    alg: 'RSA-OAEP-256+A256GCM+gzip',
    ek: b64(await subtle.wrapKey('raw', contentKey, recipient, rsa)),
    iv: b64(iv.buffer),
    ct: b64(ciphertext),
  })
}

/**
 * "Build a Lava Obby!!" turns into "build-a-lava-obby-" and then loses the hyphen at its end. The
 * cut to 40 comes last, so a hyphen may still end a long name.
 */
export function chatExportFileName(title: string, extension: 'md' | 'orvane-chat'): string {
  const slug = title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  return `orvane-chat-${slug || 'transcript'}.${extension}`
}

/** Saves a stored chat among the user's downloads: as Markdown, or encrypted for the support. */
export async function exportChat(chatId: string, extension: 'md' | 'orvane-chat'): Promise<Outcome<{ path: string }>> {
  try {
    const chat = await tesselyn().getChat(chatId)
    if (!chat) return refuse('This chat is gone.')
    const contents =
      extension === 'md'
        ? buildMarkdownChatExport(chat)
        : await buildEncryptedChatExport(tesselyn(), chat, EXPORT_PUBLIC_KEY)
    // Awaited rather than just returned, so that a failed save also reaches the catch below.
    return await tesselyn().saveDownload(chatExportFileName(chat.title, extension), contents)
  } catch (cause) {
    console.error('[app] export chat failed', { chatId, extension, cause })
    return refuse(errorMessage(cause))
  }
}
