/*
 * Builds an old and a new data folder under one temporary parent and runs the migration on real
 * files. The tests then read what came over, what stepped aside and what the marker says.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { migrateLegacyUserDataIfNeeded } from './legacy-data.ts'

let appData: string
let userData: string

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  appData = mkdtempSync(join(tmpdir(), 'orvane-legacy-'))
  userData = join(appData, 'Orvane')
})

function write(folder: string, files: Record<string, string>) {
  for (const [path, text] of Object.entries(files)) {
    // The .. takes off the file's own name, so this creates the parent of a nested path such as
    // ui-motion/a/b.png.
    mkdirSync(join(folder, path, '..'), { recursive: true })
    writeFileSync(join(folder, path), text)
  }
}
const legacy = (files: Record<string, string>) => write(join(appData, 'tesselyn'), files)
const read = (path: string) => readFileSync(join(userData, path), 'utf8')
const migrate = () => migrateLegacyUserDataIfNeeded({ appData, userData })

test('the old folder is copied once', () => {
  legacy({ 'chat-history.json': 'old chats', 'ui-motion/a/b.png': 'picture', 'other.json': '' })
  migrate()
  expect([read('chat-history.json'), read('ui-motion/a/b.png')]).toEqual(['old chats', 'picture'])
  expect(existsSync(join(userData, 'other.json'))).toBe(false)
  expect(read('.migrated-from-tesselyn')).toMatch(/^from:.*tesselyn\ncopied:chat-history\.json,ui-motion\/\nat:.*Z\n$/)

  // The marker of the first run stops the second, so this change is not brought over.
  legacy({ 'chat-history.json': 'changed afterwards' })
  migrate()
  expect(read('chat-history.json')).toBe('old chats')
})

test('what the user has here already steps aside', () => {
  legacy({ 'chat-history.json': 'many old chats', 'project-notes.json': 'old notes' })
  // Histories are compared by size: 8 bytes here against 14 old ones, so the migration goes ahead.
  // Notes are not compared, and even longer ones step aside.
  write(userData, { 'chat-history.json': 'one chat', 'project-notes.json': 'long new notes' })
  migrate()
  expect([read('chat-history.json'), read('chat-history.json.before-migration')]).toEqual([
    'many old chats',
    'one chat',
  ])
  expect(read('project-notes.json.before-migration')).toBe('long new notes')
})

test('a history that is as long as the old one stays, with all beside it', () => {
  legacy({ 'chat-history.json': 'old chats', 'project-notes.json': 'old notes' })
  // Both histories have 9 bytes, and a tie keeps the current one. The old notes then stay behind
  // too, although there are none here.
  write(userData, { 'chat-history.json': 'new chats' })
  migrate()
  expect(readdirSync(userData).sort()).toEqual(['.migrated-from-tesselyn', 'chat-history.json'])
  expect(read('.migrated-from-tesselyn')).toMatch(/^skipped:dest-has-history\n.*Z\n$/)
})

test('without an old folder nothing happens', () => {
  migrate()
  expect(existsSync(userData)).toBe(false)
})
