/*
 * Runs a real server on loopback with a hand-driven clock and checks addresses, methods, expiry
 * and the refusal of an empty picture.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createLocalImageServer } from './image-server.ts'

test('the server hands out its pictures for a quarter of an hour, and nothing else', async () => {
  let time = 0
  const server = createLocalImageServer({ now: () => time })
  onTestFinished(server.close)
  // Both pictures are registered at once, so the shared origin checked below shows that concurrent
  // first calls start one server, not two.
  const [url = '', other = ''] = await Promise.all(
    ['one', 'two'].map(async (text) => {
      const registered = await server.registerLocalImage(Buffer.from(text), 'image/jpeg')
      return registered.ok ? registered.url : ''
    }),
  )
  expect(url).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/i\/[0-9a-f]{32}\.jpg$/)
  const { origin } = new URL(other)
  expect(url).toContain(origin)

  async function answer(address: string, method = 'GET') {
    const reply = await fetch(address, { method })
    return [reply.status, reply.headers.get('content-type'), await reply.text()]
  }
  expect(await answer(`${url}?x=1`)).toEqual([200, 'image/jpeg', 'one'])
  expect(await answer(other, 'HEAD')).toEqual([200, 'image/jpeg', ''])
  expect(await answer(url, 'POST')).toEqual([405, null, ''])
  // These cover a path without an id, a well-formed id that was never given out, a suffix after a
  // real address and an ordinary file name.
  for (const address of [
    origin,
    `${origin}/i/`,
    `${origin}/i/${'0'.repeat(32)}.png`,
    `${url}/x`,
    `${origin}/package.json`,
  ]) {
    expect(await answer(address), address).toEqual([404, null, ''])
  }
  // The clock started at 0, so this is the exact moment of expiry, which already counts as
  // expired.
  time = 15 * 60_000
  expect(await answer(url)).toEqual([404, null, ''])
  expect(await server.registerLocalImage(Buffer.alloc(0), 'image/png')).toEqual({ ok: false, error: 'empty image' })
})
