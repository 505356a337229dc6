/*
 * Checks which lines remain when names are missing or repeat each other, including a username that
 * equals the email except for case.
 */
import { expect, test } from 'vitest'
import { identityLines } from './identity-lines.ts'

test.each([
  ['Ada', 'ada_b', 'a@b.c', ['Ada', '@ada_b', 'a@b.c']],
  ['Ada', 'ada', 'a@b.c', ['Ada', 'a@b.c']],
  [null, 'A@b.c', 'a@b.c', ['@A@b.c']],
  [null, null, 'a@b.c', ['a@b.c']],
  [null, null, null, ['Signed in']],
])('%s, %s and %s read as %j', (display_name, username, email, lines) => {
  const { name, details } = identityLines({ display_name, username, email })
  expect([name, ...details]).toEqual(lines)
})
