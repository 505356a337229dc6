/*
 * Checks both export forms and the file name against small chats made by hand. The Markdown case
 * compares the whole string. The encrypted case makes its own RSA pair, lets a test bridge answer
 * for the pictures, and then takes the layers off in reverse: unwrap the key, decrypt, unzip,
 * parse.
 */
import { expect, test } from 'vitest'
import type { ChatMessage, ChatRecord } from '../../shared/chats.ts'
import { createTestBridge } from '../testing/bridge-fixture.ts'
import { buildEncryptedChatExport, buildMarkdownChatExport, chatExportFileName } from './chat-export.ts'

/**
 * A case names only the fields it cares about, since its message is spread last. Without a role it
 * counts as the assistant's, and ids follow the position: m0, m1.
 */
const chatOf = (...messages: Partial<ChatMessage>[]): ChatRecord => ({
  ...{ id: 'c', title: ' Lava ', projectId: 'p', projectName: 'Obby', createdAt: Date.UTC(2026, 4, 4), updatedAt: 0 },
  messages: messages.map((message, i) => ({ id: `m${i}`, role: 'assistant', text: '', createdAt: 0, ...message })),
})

test('the Markdown file has what was said, and nothing of the work', () => {
  const ref = '<plan_ref id="1" title="A &gt; B"/>'
  const chat = chatOf(
    { role: 'user', text: `Build ${ref} now\n  ${ref} \nplease` },
    { role: 'tool-call', text: 'game_tree' },
    { text: 'Looking', parentToolUseId: 'agent' },
    { text: ref },
    { text: 'Done.\n' },
  )
  // Only the second reference of the first message goes, because it stands first on its line. The
  // message that is nothing but a reference leaves no heading behind.
  expect(buildMarkdownChatExport(chat)).toBe(
    `# Lava\n\nObby · 2026-05-04\n\n## You\n\nBuild ${ref} now\nplease\n\n## Orvane\n\nDone.\n`,
  )
})

// The second title has no usable letter and falls back to a fixed word. The third becomes 41
// characters and is cut to 40, which leaves the hyphen at its end.
test.each([
  ['Build a Lava Obby!!', 'build-a-lava-obby'],
  ['../日本', 'transcript'],
  [`${'a'.repeat(39)} b`, `${'a'.repeat(39)}-`],
])('the file of "%s" is named %s', (title, slug) => {
  expect(chatExportFileName(title, 'md')).toBe(`orvane-chat-${slug}.md`)
})

test('the support file decrypts to the whole chat with the pictures that can still be read', async () => {
  const { subtle } = crypto
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256', modulusLength: 3072, publicExponent: new Uint8Array([1, 0, 1]) }
  const pair = await subtle.generateKey(rsa, true, ['encrypt', 'decrypt'])
  const publicKey = btoa(String.fromCharCode(...new Uint8Array(await subtle.exportKey('spki', pair.publicKey))))
  // Too large and too random for one slice of base64.
  const picture = Array.from({ length: 10_000 }, () => crypto.randomUUID()).join('')
  // Three kinds of failure are played here: a rejected read, a null and an empty list. None of
  // those ids may appear in the result.
  const app = createTestBridge()
  app.answer({
    'agent:getUiScreenshotDataUrl': ({ screenshotId: id }) =>
      id === 'broken' ? Promise.reject(new Error('unreadable')) : id === 'gone' ? null : picture,
    'agent:getMotionFrameDataUrls': ({ motionId }) => (motionId === 'clip' ? ['frame'] : []),
  })
  const chat = chatOf(
    { text: 'Läva 🔥', attachments: ['attached', 'gone'].map((id) => ({ id, mimeType: 'image/png' })) },
    { screenshotId: 'shot', motionId: 'clip' },
    { screenshotId: 'broken', motionId: 'empty' },
  )

  // The key, the iv and the ciphertext differ on each run, so only the rest can be compared
  // literally.
  const { ek, iv, ct, ...head } = JSON.parse(await buildEncryptedChatExport(app.tesselyn, chat, publicKey))
  expect(head).toEqual({ orvaneChatExport: 1, kid: 'ce1', alg: 'RSA-OAEP-256+A256GCM+gzip' })
  const bytes = (text: string) => Uint8Array.from(atob(text), (char) => char.charCodeAt(0))
  const rawKey = await subtle.decrypt(rsa, pair.privateKey, bytes(ek))
  const key = await subtle.importKey('raw', rawKey, 'AES-GCM', false, ['decrypt'])
  const packed = await subtle.decrypt({ name: 'AES-GCM', iv: bytes(iv) }, key, bytes(ct))
  expect(await new Response(new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip'))).json()).toEqual({
    ...{ format: 'orvane-chat-export', version: 1, exportedAt: expect.stringMatching(/Z$/), appVersion: '1.2.3', chat },
    images: { attached: picture, shot: picture },
    motions: { clip: ['frame'] },
  })
})
