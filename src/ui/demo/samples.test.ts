/*
 * Checks the demo's sample data: which asset ids are found in a text, how usage days are dated,
 * how the tone's sound data is laid out, and what a failed load of the big chat returns.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { loadBigChat } from './big-chat.ts'
import { assetsIn, usageSummary } from './samples.ts'
import { toneClip } from './tone.ts'

// Undoes the fake clock, the stubbed fetch and the console spy, which would otherwise leak into
// the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

// The first row shows that ids in backticks come first, the second that a repeated id counts once.
// In the third, one id runs into a letter, one is unknown, and the last is known but has neither
// backticks nor the word "asset".
test.each([
  ['Asset ID: 8640678553, or rather `6880366374`', [6880366374, 8640678553]],
  ['asset#17816099816 and again `17816099816`', [17816099816]],
  ['asset 8640678553b, `12345678` and 6440099384', []],
])('the assets of "%s"', (text, ids) => {
  expect(assetsIn(text).map(({ assetId }) => assetId)).toEqual(ids)
})

// Half past midnight on 1 March makes the previous day fall in another month, and a date taken in
// UTC would be a day behind in zones east of Greenwich.
test('usage ends today, in days of the local calendar', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 0, 30) })
  const { daily } = usageSummary()
  expect(daily).toHaveLength(30)
  expect(daily.slice(-2).map(({ day }) => day)).toEqual(['2026-02-28', '2026-03-01'])
})

// 192,044 is a 44-byte header plus 192,000 bytes of samples. The slices pick out the four chunk
// markers of a WAV header.
test('the tone is a whole sound file', () => {
  const clip = toneClip(7)
  const wav = atob(clip.ok ? clip.wavBase64 : '')
  expect(wav).toHaveLength(192_044)
  expect(wav.slice(0, 4) + wav.slice(8, 16) + wav.slice(36, 40)).toBe('RIFFWAVEfmt data')
})

// A failed request and an answer of the wrong shape both give an empty list and one warning
// instead of an error.
test.each([
  ['there', async () => Response.json({ id: 'big', messages: [] }), ['big']],
  ['missing', async () => new Response('<html>', { status: 404 }), []],
  ['something else', async () => Response.json({ chats: [] }), []],
])('a big chat that is %s', async (_, fetch, ids) => {
  vi.stubGlobal('fetch', fetch)
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect((await loadBigChat()).map(({ id }) => id)).toEqual(ids)
  expect(warn).toHaveBeenCalledTimes(ids.length > 0 ? 0 : 1)
})
