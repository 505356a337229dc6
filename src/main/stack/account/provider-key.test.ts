/*
 * Checks how a provider key is kept in provider-config.json, with and without encryption. Each
 * launch builds a new shell and key object, and passing on an earlier home plays a restart over
 * the same files.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createMemoryShell } from '../../../platform/memory/shell.ts'
import { createProviderKey } from './provider-key.ts'

function launch(options: { home?: string; canEncrypt?: boolean } = {}) {
  const shell = createMemoryShell(options)
  const path = join(shell.app.folder('userData'), 'provider-config.json')
  // Climbs from the file past its name and two folders to the home that a later launch can be
  // given.
  return { key: createProviderKey(shell), path, home: join(path, '../../..') }
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

test('a saved key is there after a restart, encrypted, and leaves the other settings alone', async () => {
  const { key, path, home } = launch()
  expect(await key.readStoredApiKey()).toBe('')
  writeFileSync(path, '{"preferLocalApiKey":true,"apiKey":"old-key"}')
  expect(await key.readStoredApiKey()).toBe('old-key')

  await key.writeStoredApiKey('secret-key')
  // Saving must also remove the plain key that the file held before.
  expect(readFileSync(path, 'utf8')).not.toMatch(/secret-key|old-key/)
  expect(await launch({ home }).key.readStoredApiKey()).toBe('secret-key')
  expect(key.prefersLocalApiKey()).toBe(true)
})

test('without encryption the key lasts until the application ends, and no older one comes back', async () => {
  const { home, key: before } = launch()
  await before.writeStoredApiKey('older')
  const { key, path } = launch({ home, canEncrypt: false })
  // The older key is still in the file, but cannot be decrypted in this launch.
  expect(await key.readStoredApiKey()).toBe('')
  await key.writeStoredApiKey('newer')
  expect(await key.readStoredApiKey()).toBe('newer')
  // The new key stays out of the file and the older one is removed, so the next launch with
  // encryption finds neither.
  expect(readFileSync(path, 'utf8')).toBe('{}')
  expect(await launch({ home }).key.readStoredApiKey()).toBe('')
})

test('a key that was encrypted elsewhere reads as none, whatever stands beside it', async () => {
  const { key, path } = launch()
  // The plain key must not step in for an encrypted one that cannot be read.
  writeFileSync(path, '{"apiKeyEncrypted":"AAAA","apiKey":"plain"}')
  expect(await key.readStoredApiKey()).toBe('')
})
