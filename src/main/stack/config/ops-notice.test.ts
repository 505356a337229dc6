/*
 * Pins how raw flags become a notice: malformed values fall back to quiet ones instead of
 * throwing, long input is cut or dropped, and a link survives only as https. The `banner` helper
 * serializes a valid banner with overrides, so each case names just the fields it changes.
 */
import { expect, test } from 'vitest'
import { parseBanner, readOpsNotice } from './ops-notice.ts'

const banner = (more: object) => parseBanner(JSON.stringify({ id: 'b1', text: 'Slow today', ...more }))

test('flags that are missing or malformed give a quiet notice', () => {
  const quiet = { banner: null, maintenance: false, disabledModels: [] }
  expect(readOpsNotice({})).toEqual(quiet)
  // Three wrong forms: text that is not JSON, the string 'true' where only the boolean counts, and
  // an array where one text is expected.
  const malformed = { 'orvane.banner': '{', 'orvane.maintenance': 'true', 'orvane.disabled_models': ['a'] }
  expect(readOpsNotice(malformed)).toEqual(quiet)
})

test('disabled models are read from one text', () => {
  const idsOf = (text: string) => readOpsNotice({ 'orvane.disabled_models': text }).disabledModels
  expect(idsOf(` a , ,${'x'.repeat(121)}, b`)).toEqual(['a', 'b'])
  expect(idsOf(Array.from({ length: 60 }, (_, index) => index).join())).toHaveLength(50)
})

test.each([
  ['plain', {}, { level: 'info', link_url: null, link_label: null }],
  ['of an unknown level', { level: 'error' }, { level: 'info' }],
  [
    'with a link',
    { link_url: 'https://A.example', link_label: 'More' },
    { link_url: 'https://a.example/', link_label: 'More' },
  ],
  ['with an unsafe link', { link_url: 'http://a.example', link_label: 'More' }, { link_url: null, link_label: null }],
  ['with a blank label', { link_url: 'https://a.example/', link_label: ' ' }, { link_label: null }],
  ['with a long text', { text: 'x'.repeat(300) }, { text: 'x'.repeat(280) }],
])('a banner %s', (_, change, expected) => {
  expect(banner(change)).toMatchObject({ id: 'b1', ...expected })
})

test('a banner without words is none, nor is an overlong one', () => {
  expect(banner({ text: '  ' })).toBeNull()
  // The extra member pushes the raw text past 2000 characters, so it is refused before parsing.
  expect(banner({ more: 'x'.repeat(2000) })).toBeNull()
})
