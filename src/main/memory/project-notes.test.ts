/*
 * Checks how project notes are cleaned when read from a file, changed, and moved from one project
 * key to another.
 */
import { expect, test } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createProjectNotes } from './project-notes.ts'

const folder = testDataFolder()
const FILE = 'project-notes.json'
const open = () => folder.keep(createProjectNotes({ dataFolder: folder.path() }))

test('a project keeps its look and its old notes', async () => {
  // `b` is empty and `c` is a number, so neither note is kept; "dark" names no theme and is
  // dropped too.
  await folder.write(FILE, {
    notes: { a: 'Facts', b: '', c: 7 },
    uiThemes: { a: 'ui-theme-sim', b: 'dark', constructor: 'ui-theme-studs' },
  })
  const notes = open()
  expect([await notes.get('a'), await notes.get('c'), await notes.get('toString')]).toEqual(['Facts', '', ''])
  expect(await notes.getUiTheme('a')).toBe('ui-theme-rounded')
  expect(await notes.getUiTheme('b')).toBeUndefined()
  await notes.setUiTheme('__proto__', 'ui-theme-studs')
  await notes.clearUiTheme('constructor')
  await notes.flush()
  expect(await folder.text(FILE)).toBe(
    '{\n  "version": 2,\n  "notes": {\n    "a": "Facts"\n  },\n  "uiThemes": {\n    "a": "ui-theme-rounded",\n    "__proto__": "ui-theme-studs"\n  }\n}',
  )
})

test('what is kept moves with a project; the last one named wins', async () => {
  await folder.write(FILE, { notes: { a: 'A', b: 'B', c: 'C' }, uiThemes: { a: 'ui-theme-studs' } })
  const notes = open()
  // A blank target moves nothing, so the entries of `a` do not end up under an empty key.
  expect(await notes.rekeyProject(['a', ' '], ' ')).toBe(0)
  // `a` and then `b` overwrite the note of `c`, and the theme of `a` moves as well: 2 + 1 = 3. `x`
  // has nothing, and `c` is the target.
  expect(await notes.rekeyProject(['a', ' b ', 'c', 'x'], ' c ')).toBe(3)
  expect([await notes.get('a'), await notes.get('b'), await notes.get('c')]).toEqual(['', '', 'B'])
  expect(await notes.getUiTheme('c')).toBe('ui-theme-studs')
})
