import { expect, test } from 'vitest'
import { buildEditDiffPreview, editDiffFromLegacyResult } from './edit-preview.ts'

const lines = (...texts: string[]) => texts.join('\n')

test.each([
  [{}, ''],
  [{ edits: [] }, ''],
  [
    { target_file: 'game.Main', edits: [{ old_string: 'a\nb', new_string: 'c' }] },
    lines('--- game.Main', '- a', '- b', '+ c'),
  ],
  [
    { target_file: 'T', edits: [{ old_string: 'function f()\n  a()\nend', new_string: 'function f()\n  b()\nend' }] },
    lines('--- T', '  function f()', '-   a()', '+   b()', '  end'),
  ],
  [{ target_file: ' ', edits: [{ oldString: 'a', newString: '' }] }, lines('--- script', '- a')],
  [
    { target_file: 'T', class_name: 'LocalScript', edits: [{ new_string: 'a\n\nb' }, { new_string: 'c' }] },
    lines('--- T (new LocalScript)', '+ a', '+ ', '+ b', '', '--- T — edit 2/2', '+ c'),
  ],
  [{ target_file: 'T', edits: [null, 4] }, lines('--- T — edit 1/2', '', '--- T — edit 2/2')],
])('%j previews as %j', (input, preview) => {
  expect(buildEditDiffPreview(input)).toBe(preview)
})

test.each([
  ['Applied 1 edit to game.X (+2/-1, ~5 diff lines).', ''],
  ['Applied 1 edit to X\n\n--- X\n+ a\n\nAdvisory diagnostics: none', '--- X\n+ a'],
  ['--- X\n+ a', '--- X\n+ a'],
  [undefined, ''],
])('the old result %j holds %j', (text, diff) => {
  expect(editDiffFromLegacyResult(text)).toBe(diff)
})
