/*
 * Checks the look of a project's interface: set and read as a capability, stored as a theme in the
 * project notes, and shared by name between keys of one place.
 */
import { expect, test } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createProjectNotes } from './project-notes.ts'
import { createPlaceThemes } from './user-skills.ts'

const folder = testDataFolder()

test('a project keeps the look that was chosen for it', async () => {
  const notes = folder.keep(createProjectNotes({ dataFolder: folder.path() }))
  const themes = createPlaceThemes(notes)
  expect(await themes.setPlaceCapability(null, 'ui-studded')).toEqual({
    ok: false,
    error: 'Connect a place in Studio first.',
  })
  expect(await themes.setPlaceCapability('place:1', 'dark')).toEqual({ ok: false, error: 'Unknown capability "dark".' })
  expect(await themes.setPlaceCapability('place:1', 'ui-studded')).toEqual({ ok: true })
  // The capability "ui-studded" is stored under its theme name, "ui-theme-studs".
  expect(await notes.getUiTheme('place:1')).toBe('ui-theme-studs')
  expect([
    await themes.getPlaceCapabilities('place:1'),
    await themes.getPlaceCapabilities('place:2'),
    await themes.getPlaceCapabilities(null),
  ]).toEqual([['ui-studded'], [], []])
  await themes.setPlaceCapability('place:1', null)
  expect(await themes.getPlaceCapabilities('place:1')).toEqual([])
})

test('a place that was never published keeps its look when Studio opens it again, and when it is published', async () => {
  const notes = folder.keep(createProjectNotes({ dataFolder: folder.path() }))
  const themes = createPlaceThemes(notes)
  // As older versions stored it.
  await notes.setUiTheme('studio:a', 'ui-theme-rounded')
  expect(await themes.themeOf('studio:a', 'obby')).toBe('ui-theme-rounded')

  await themes.setPlaceCapability('studio:a', 'ui-studded', 'obby')
  // Only `studio:a` was set; the other two keys find the look through the shared name "obby".
  const looks = () => Promise.all(['studio:a', 'studio:b', 'place:1'].map((key) => themes.themeOf(key, 'obby')))
  expect(await looks()).toEqual(['ui-theme-studs', 'ui-theme-studs', 'ui-theme-studs'])
  // Clearing through one key clears the look for the name too, and the earlier "ui-theme-rounded"
  // does not come back.
  await themes.setPlaceCapability('studio:a', null, 'obby')
  expect(await looks()).toEqual([undefined, undefined, undefined])
})
