/*
 * Checks that `splitDetail` parts a call's input from its notes and lays it out compactly without
 * changing its value.
 */
import { expect, test } from 'vitest'
import { splitDetail } from './input-text.ts'

test('the whole input of a call is shown in few lines', () => {
  const input = {
    class_name: 'Part',
    properties: { Size: [4, 8, 1], Color: { r: 1, g: 0, b: 0.5 }, Tags: [], Name: 'A "door"\n\n{}' },
    attributes: { note: 'x'.repeat(90) },
  }
  // The first empty line ends the input, and later ones stay in the note. The breaks inside `Name`
  // do not split it, as JSON writes them as escapes.
  const { json = '', text } = splitDetail(`${JSON.stringify(input, null, 2)}\n\nNote: one.\n\nNote: two.`)
  expect(text).toBe('Note: one.\n\nNote: two.')
  expect(JSON.parse(json)).toEqual(input)
  expect(json.split('\n').slice(0, 5)).toEqual([
    '{',
    '  "class_name": "Part",',
    '  "properties": {',
    '    "Size": [4, 8, 1],',
    '    "Color": { "r": 1, "g": 0, "b": 0.5 },',
  ])
})

// "12" parses as JSON but has no parts, so it is treated as text too.
test.each(['import bpy\n\nbpy.ops.wm.quit()', '12', ''])('%j is no input, and stays as it is', (detail) => {
  expect(splitDetail(detail)).toEqual({ text: detail })
})
