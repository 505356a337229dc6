import { expect, test } from 'vitest'
import { applyEditsSequentially, buildDiffPreview } from './edit-splice.ts'

const source = 'local a = 1\n\tlocal b = 2\nprint(a, b)\nprint(a, b)'

test('each edit works on what the one before it left', () => {
  const edits = [
    { oldString: 'local a = 1', newString: 'local a = $& 3' },
    { oldString: '$& 3', newString: '4' },
    { oldString: 'print', newString: 'warn', replaceAll: true as const },
  ]
  expect(applyEditsSequentially(source, edits)).toEqual({
    ok: true,
    result: 'local a = 4\n\tlocal b = 2\nwarn(a, b)\nwarn(a, b)',
  })
})

test.each([
  ['', 'x', 'old_string must be non-empty when editing.'],
  ['a', 'a', 'identical — nothing to change.'],
  ['print(a, b)', 'x', 'ambiguous — it occurs 2 times.'],
  ['repeat', 'x', 'already changed that region. No line in the script matches the first line of old_string'],
  [
    'local b = 2\nprint(a)',
    'x',
    'The first line of old_string matches line 2, but old_string line 1 differs: the script has "\\tlocal b = 2", you wrote "local b = 2".',
  ],
  [
    'print(a, b)\nprint(a, b)\nend',
    'x',
    'matches line 3, but old_string line 3 differs: the script has end of file, you wrote "end".',
  ],
])('the edit of %j is refused with advice', (oldString, newString, advice) => {
  const edits = [
    { oldString: 'local a', newString: 'local  a' },
    { oldString, newString },
  ]
  expect(applyEditsSequentially(source, edits)).toEqual({ ok: false, error: expect.stringMatching(/^edit 2\/2: /) })
  expect(applyEditsSequentially(source, edits)).toEqual({ ok: false, error: expect.stringContaining(advice) })
})

test('the preview shows each edit between its neighbours', () => {
  const edits = [
    { oldString: 'local', newString: 'const', replaceAll: true as const },
    { oldString: 'b = 2', newString: 'b = 3\n' },
  ]
  expect(buildDiffPreview('game.A', source, edits)).toBe(`--- game.A — edit 1/2 (around line 1)
  
- local
+ const
   a = 1
  \tlocal b = 2

--- game.A — edit 2/2 (around line 2)
  const a = 1
  \tconst 
- b = 2
+ b = 3
+ 
  
  print(a, b)`)
})
