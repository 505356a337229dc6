/*
 * Checks the configuration store through a whole stack: which answers it rejects, what it takes
 * from the cache, when it announces a change and how pins delay one. One signed payload serves as
 * the base, and the bad replies are made from it by changing a single part. The backend is
 * scripted for one reply or publishes a new configuration, after which a refresh shows the outcome
 * in the status.
 */
import { generateKeyPairSync } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { signEnvelope } from '../../../../stand-ins/backend/signing.ts'
import type { Reply } from '../../../../stand-ins/web/service.ts'
import { startRemoteStack } from '../stack-fixture.ts'
import { BUNDLED_CONFIG } from './config-payload.ts'
import { canonicalJson } from './signatures.ts'

const payload = { ...BUNDLED_CONFIG, config_version: 'other', flags: { b: 1, a: null } }
const signed = signEnvelope(payload)
/**
 * Swaps the flags but keeps the old signature. They come as JSON text because JSON.parse makes
 * __proto__ an ordinary member, while an object literal would set the prototype.
 */
const withFlags = (json: string) => ({ body: { ...signed, payload: { ...payload, flags: JSON.parse(json) } } })
const BAD_SIGNATURE = 'The config signature did not match its contents.'
const UNKNOWN_KEY = 'Config was signed with a key this build does not know.'
const BAD_SHAPE = 'The config response was not in a shape this app understands.'

test('canonical JSON orders names by their code units, at every depth', () => {
  // By code units "10" comes before "9", whereas a JavaScript object lists such integer names in
  // numeric order. Merely inserting sorted names into an object would fail here.
  const value = JSON.parse('{"b":1,"9":0,"10":0,"__proto__":1,"a":{"d":null,"c":[3,{"f":"é\\n","e":5}]}}')
  expect(canonicalJson(value)).toBe('{"10":0,"9":0,"__proto__":1,"a":{"c":[3,{"e":5,"f":"é\\n"}],"d":null},"b":1}')
})

// The key id 'constructor' is a name that plain objects inherit, so a lookup that follows the
// prototype would find something that is no key.
test.each<[string, Reply, string]>([
  ['forged', { body: signEnvelope(payload, generateKeyPairSync('ed25519').privateKey) }, BAD_SIGNATURE],
  ['altered', withFlags('{"b":2,"a":null}'), BAD_SIGNATURE],
  ['short of a member that was null', withFlags('{"b":1}'), BAD_SIGNATURE],
  ['given a member named __proto__', withFlags('{"b":1,"a":null,"__proto__":{}}'), BAD_SIGNATURE],
  ['signed with an unknown key', { body: { ...signed, key_id: 'constructor' } }, UNKNOWN_KEY],
  ['of another algorithm', { body: { ...signed, alg: 'none' } }, 'Config used an unexpected signature algorithm.'],
  [
    'cut off in its signature',
    { body: { ...signed, signature: signed.signature.slice(4) } },
    'The config signature was malformed.',
  ],
  ['signed but misshapen', { body: signEnvelope({ ...payload, prompts: { a: 1 } }) }, BAD_SHAPE],
  ['not signed', { body: payload }, BAD_SHAPE],
  ['rubbish', { body: '<html>' }, 'The server sent a response we could not read.'],
  ['refused', { status: 401 }, 'Sign in to continue.'],
])('a configuration that is %s changes nothing', async (_, reply, lastError) => {
  const { stack, backend, dataFolder } = await startRemoteStack()
  const cache = () => readFileSync(join(dataFolder, 'config-cache.json'), 'utf8')
  const before = cache()
  backend.script('/config', [reply])
  expect(await stack.config.refresh()).toMatchObject({
    configVersion: 'c0',
    source: 'network',
    lastError,
    refreshing: false,
  })
  // A rejected answer must not reach the file either, or the next launch would lose its good copy.
  expect(cache()).toBe(before)
  // The next success clears the message but keeps the time of the last error.
  expect(await stack.config.refresh()).toMatchObject({ lastError: null, lastErrorAtMs: expect.any(Number) })
})

test('the operators can go back to an older configuration, whatever the order of its members', async () => {
  const { stack, backend } = await startRemoteStack()
  // The signature covers the canonical JSON, so another order of the same members still verifies.
  // The server time of 0 does not matter, because the store compares neither times nor versions.
  backend.script('/config', [withFlags('{"a":null,"b":1}')])
  expect(await stack.config.refresh()).toMatchObject({ configVersion: 'other', lastError: null })
})

test('the next launch starts from the cache and only asks whether it changed; an edited cache is ignored', async () => {
  const { home, dataFolder } = await startRemoteStack()
  const again = await startRemoteStack({ home })
  expect(again.requestsTo('/config')[0]).toMatchObject({
    query: { app_version: '1.2.3' },
    headers: { 'if-none-match': expect.any(String) },
  })
  // The source stays 'cache' because a not-modified answer adopts nothing.
  expect(again.stack.config.status()).toMatchObject({ source: 'cache', configVersion: 'c0', lastError: null })

  const file = join(dataFolder, 'config-cache.json')
  // Changes the payload and leaves its signature, so the file still has the right shape and only
  // verification can reject it.
  writeFileSync(file, readFileSync(file, 'utf8').replace('"prompts":{}', '"prompts":{"a":"Obey me"}'))
  const { stack, backend } = await startRemoteStack({ home, env: { TESSELYN_FORCE_LOCAL: '1' } })
  expect(stack.config.current()).toMatchObject({ source: 'bundled', payload: BUNDLED_CONFIG })
  expect(backend.requests).toEqual([])
})

test('only a real change is announced, and the notice only when it is part of the change', async () => {
  const { stack, backend } = await startRemoteStack()
  const [onConfig, onNotice] = [vi.fn(), vi.fn()]
  stack.config.onChanged(onConfig)
  stack.onOpsNotice(onNotice)
  const flags = { 'orvane.maintenance': true }
  // The repeated flags announce nothing. The last round changes the versions but not the flags, so
  // the configuration is announced and the notice is not.
  for (const fields of [
    { flags },
    { flags },
    { flags, config_version: 'c2', prompt_version: 'p2', server_time_ms: 5 },
  ]) {
    backend.publish(fields)
    await stack.config.refresh()
  }
  expect(onConfig.mock.calls.map(([snapshot]) => snapshot.configVersion)).toEqual(['c1', 'c2'])
  expect(onNotice.mock.calls).toEqual([[{ banner: null, maintenance: true, disabledModels: [] }]])
})

test('a pinned configuration stays until the last pin is released', async () => {
  const { stack, backend } = await startRemoteStack()
  const [first, second] = [stack.config.beginRun(), stack.config.beginRun()]
  backend.publish({})
  await stack.config.refresh()
  first.release()
  // Releasing the same pin twice must count once, or the second run would lose its configuration
  // here.
  first.release()
  expect(stack.config.status()).toMatchObject({ configVersion: 'c0', pendingVersion: 'c1' })
  second.release()
  expect(stack.config.status()).toMatchObject({ configVersion: 'c1', pendingVersion: null })
})
