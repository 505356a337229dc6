import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createKnownDesktop } from './known-desktop.ts'

const SCREEN = { x: 0, y: 25, width: 1440, height: 800 }
const USUAL = { x: 0, y: 0, width: 1920, height: 1040 }

test.each([
  ['as it was written', { isDark: true, workAreas: [SCREEN] }, { isDark: true, workAreas: [SCREEN] }],
  ['with fields of a wrong type', { isDark: 'yes', workAreas: 5 }, { isDark: false, workAreas: [USUAL] }],
  ['without a screen', { workAreas: [] }, { isDark: false, workAreas: [USUAL] }],
  ['with a damaged screen', { workAreas: [null, { ...SCREEN, width: '9' }, SCREEN] }, { workAreas: [SCREEN] }],
  ['that holds no object', null, { isDark: false, workAreas: [USUAL] }],
])('a file %s', (_, content, expected) => {
  const path = join(mkdtempSync(join(tmpdir(), 'orvane-desktop-')), 'desktop.json')
  writeFileSync(path, JSON.stringify(content))
  expect(createKnownDesktop(path).get()).toMatchObject(expected)
})
