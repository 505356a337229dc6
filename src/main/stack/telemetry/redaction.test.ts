import { expect, test } from 'vitest'
import { redactSecrets, scrubErrorText } from './redaction.ts'

test.each([
  ['authorization: bearer  a.b-c/d= next', 'authorization: Bearer <secret> next'],
  [`key sk-${'a1'.repeat(8)}, task-${'a1'.repeat(8)}, sk-short`, `key <secret>, task-${'a1'.repeat(8)}, sk-short`],
  ['eyJhbGci.eyJzdWIi.c2ln and eyJhbGci alone', '<token> and eyJhbGci alone'],
  ['a.b+c@mail.example.org_x@y.co, @home, a@b', '<email><email>, @home, a@b'],
  ['see HTTPS://h.example/a?x=1#top, ://h?x and why?', 'see HTTPS://h.example/a?<query>#top, ://h?x and why?'],
])('%s is redacted', (text, redacted) => {
  expect(redactSecrets(text)).toBe(redacted)
})

test.each([
  ['open /home/robin/place.rbxl failed, and/or /bin', 'open <path> failed, and/or /bin'],
  ['C:\\Users\\Robin\\a.txt and \\\\server\\share\\b', '<path> and <path>'],
  ['game.Workspace.Shop.Door is not game.Workspace', '<instance> is not game.Workspace'],
  ['1\r\n2\r3\n4\r\n5', '1\n2\n3 4 5'],
  ['x'.repeat(600), 'x'.repeat(500)],
])('an error text is scrubbed, case %#', (text, scrubbed) => {
  expect(scrubErrorText(text)).toBe(scrubbed)
})

test.each(['a', 'a@', 'a.', '1://', 'a://', 'eyJ-', 'eyJabcd.', 'Bearer  ', '/a', '\\', 'game.'])(
  '400,000 characters of "%s" are scrubbed in linear time',
  (piece) => {
    const text = piece.repeat(400_000 / piece.length)
    const before = process.cpuUsage()
    scrubErrorText(text)
    // Some tens of milliseconds; a search that begins again at every letter takes minutes.
    expect(process.cpuUsage(before).user / 1000).toBeLessThan(3000)
  },
)
