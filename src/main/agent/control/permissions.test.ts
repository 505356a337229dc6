/*
 * Checks the permission store through the JSON file it keeps in a test folder. `open` creates a
 * new store over the same folder, so opening again after a flush stands for a restart. Grants of a
 * single chat and the setting for every chat are kept apart, and the tests follow which of them a
 * call reads or changes.
 */
import { expect, test } from 'vitest'
import type { PermissionKind } from '../../../shared/reviews.ts'
import { testDataFolder } from '../../stores/data-folder-fixture.ts'
import { createPermissionStore } from './permissions.ts'

const folder = testDataFolder()
const open = () => folder.keep(createPermissionStore({ dataFolder: folder.path() }))
const FILE = 'chat-permissions.json'

test('files of every age are read, and only what is known of them', async () => {
  // `fly` is no known kind and is dropped, and the rest take the store's fixed order. A value that
  // is not a list, as for `odd`, reads as no kinds. The 1 of `gate` counts as on.
  await folder.write(FILE, {
    version: 2,
    chats: { door: ['execute', 'fly', 'edit'], empty: [], odd: 'edit' },
    allowAll: { gate: 1, wall: false },
  })
  const permissions = open()
  expect(await permissions.list('door')).toEqual(['edit', 'execute'])
  expect(await permissions.isAllowed('gate', 'asset')).toBe(true)
  expect(await permissions.isAllowAll('wall')).toBe(false)
  expect(await permissions.list()).toEqual([])

  await permissions.grant('empty', 'asset')
  await permissions.flush()
  // A save writes the whole file in the current form, so `odd`, which has no kinds, disappears.
  expect(await folder.json(FILE)).toEqual({
    version: 4,
    chats: { door: ['edit', 'execute'], empty: ['asset'] },
    allowAll: { gate: true },
  })
})

test('only an allow-all that is exactly true lets everything run', async () => {
  await folder.write(FILE, { global: { kinds: ['asset'], allowAll: 'yes' } })
  const permissions = open()
  expect(await permissions.isAllowed('door', 'edit')).toBe(false)
  expect(await permissions.isAllowed('door', 'asset')).toBe(true)
})

test('the setting for every chat replaces what a chat shows, while its own grants still hold there', async () => {
  const permissions = open()
  expect(await permissions.grant('door', 'asset')).toEqual(['asset'])
  expect(await permissions.grant('door', 'edit')).toEqual(['asset', 'edit'])
  // Creates the setting for every chat, which is then what `list` returns, whatever the chat.
  expect(await permissions.setKinds(undefined, ['execute', 'edit'])).toEqual(['edit', 'execute'])
  expect(await permissions.list('any')).toEqual(['edit', 'execute'])

  // With that setting in place, a revoke changes it for every chat and leaves a chat's own grants
  // alone. That is why `door` may still edit although its list no longer says so.
  expect(await permissions.revoke('any', 'edit')).toEqual(['execute'])
  expect(await permissions.list('door')).toEqual(['execute'])
  expect(await permissions.isAllowed('door', 'edit')).toBe(true)
  expect(await permissions.isAllowed('any', 'edit')).toBe(false)

  await permissions.forgetChat('door')
  expect(await permissions.isAllowed('door', 'edit')).toBe(false)
  expect(await permissions.list('door')).toEqual(['execute'])
})

test('allowing everything in one chat allows it in all, and keeps the kinds for the day it ends', async () => {
  const permissions = open()
  await permissions.grant('door', 'edit')
  // The new setting starts from what `door` had, so its `edit` becomes a kind for every chat and
  // shows up in `gate` once allow-all ends.
  await permissions.setAllowAll('door', true)
  expect(await permissions.isAllowed('gate', 'asset')).toBe(true)
  await permissions.setAllowAll(undefined, false)
  expect(await permissions.list('gate')).toEqual(['edit'])
  expect(await permissions.isAllowed('gate', 'asset')).toBe(false)
})

test('the setting for every chat holds until it is changed, also after a restart', async () => {
  const before = open()
  await before.setKinds(undefined, ['edit', 'execute'])
  await before.setAllowAll('door', true)
  // Replaces the kinds but keeps allow-all on. When that is turned off later, `edit` is gone, as
  // `door` was never granted it by itself.
  expect(await before.setKinds('door', ['asset'])).toEqual(['asset'])
  await before.flush()

  const after = open()
  expect(await after.list('gate')).toEqual(['asset'])
  expect(await after.isAllowAll()).toBe(true)
  await after.setAllowAll('gate', false)
  expect(await after.isAllowed('door', 'edit')).toBe(false)
})

test('a tool that was approved in a chat stays so there after a restart', async () => {
  const before = open()
  await before.noteToolApproval('door', 'mcp__orvane__blender_run_python')
  await before.flush()
  const after = open()
  const isApproved = (chatId: string) => after.isToolApproved(chatId, 'mcp__orvane__blender_run_python')
  expect([await isApproved('door'), await isApproved('gate')]).toEqual([true, false])
  await after.forgetChat('door')
  expect(await isApproved('door')).toBe(false)
})

test('a chat may be called anything', async () => {
  // The first three are names that plain objects inherit, so a lookup in one would find something
  // that was never granted. The last is just a key: the file's path does not depend on the chat.
  for (const chatId of ['__proto__', 'constructor', 'toString', '../door']) {
    const before = open()
    expect(await before.list(chatId)).toEqual([])
    expect(await before.isAllowAll(chatId)).toBe(false)
    await before.grant(chatId, 'edit')
    await before.flush()
    const after = open()
    expect(await after.list(chatId)).toEqual<PermissionKind[]>(['edit'])
    expect(await after.revoke(chatId, 'edit')).toEqual([])
    await after.flush()
    // Lists left empty are not written, so the next round starts from a file without chats.
    expect((await folder.json(FILE)).chats).toEqual({})
  }
})
