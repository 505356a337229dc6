import { expect, test } from 'vitest'
import { externalUrlForWindowOpen } from './page-hardening.ts'

const long = (length: number) => `https://a.example/${'x'.repeat(length - 18)}`

test.each([
  ['https://A.example', 'https://a.example/'],
  [long(4096), long(4096)],
  [long(4097), undefined],
  ['http://a.example/', undefined],
  ['https://me@a.example/', undefined],
  ['https://:secret@a.example/', undefined],
  ['javascript:alert(1)', undefined],
  ['a.example', undefined],
  ['', undefined],
  [undefined, undefined],
])('%s opens %s', (url, opened) => {
  expect(externalUrlForWindowOpen(url)).toBe(opened)
})
