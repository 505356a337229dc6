/*
 * Runs the theme choice against a Map that stands in for the store, from refusals through storing
 * and reading back to clearing.
 */
import { expect, test } from 'vitest'
import { createPlaceThemes } from './user-skills.ts'

test('a project keeps the look that was chosen for it', async () => {
  const kept = new Map<string, string>()
  const themes = createPlaceThemes({
    getUiTheme: async (key) => kept.get(key),
    setUiTheme: async (key, theme) => kept.set(key, theme),
    clearUiTheme: async (key) => kept.delete(key),
  })
  expect(await themes.choose(null, 'ui-studded')).toEqual({ ok: false, error: 'Connect a place in Studio first.' })
  expect(await themes.choose('place:1', 'dark')).toEqual({ ok: false, error: 'Unknown capability "dark".' })
  expect(await themes.choose('place:1', 'ui-studded')).toEqual({ ok: true })
  // The store holds another name than the one callers pass and get back, so names are mapped both
  // ways. The two refusals left no entry.
  expect([...kept]).toEqual([['place:1', 'ui-theme-studs']])
  expect([await themes.chosen('place:1'), await themes.chosen('place:2'), await themes.chosen(null)]).toEqual([
    ['ui-studded'],
    [],
    [],
  ])
  await themes.choose('place:1', null)
  expect(await themes.chosen('place:1')).toEqual([])
})
