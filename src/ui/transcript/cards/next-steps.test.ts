/*
 * Runs the normalizer on the shapes that stored steps can have, from plain text to records and
 * junk. Whole lists are compared, so an entry that should have been dropped fails its case too.
 */
import { expect, test } from 'vitest'
import { normalizeSuggestNextSteps } from './next-steps.ts'

const step = (title: string, description = '') => ({ title, description })

test.each([
  ['no list', 'Add a bell', []],
  ['a plain text', [' 🔔 Add a bell '], [step('Add a bell')]],
  ['a title of emoji alone', ['🔔🔔'], [step('🔔🔔')]],
  ['a record', [{ title: '🔔 Bell', description: ' Rings at noon ' }], [step('Bell', 'Rings at noon')]],
  ['a description alone', [{ title: ' ', description: 'Rings at noon' }], [step('Rings at noon')]],
  ['what is no step', [null, 4, '', {}, { title: 7 }], []],
])('%s', (_, raw, steps) => {
  expect(normalizeSuggestNextSteps(raw)).toEqual(steps)
})
