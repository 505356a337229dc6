import { expect, test } from 'vitest'
import {
  buildCloudRequest,
  describeCloudCall,
  fillCloudPlaceholders,
  isCloudRead,
  parseCloudIds,
  toStudioCloudArgs,
} from './open-cloud.ts'

const file = { name: 'imageFile', path: 'C:\\art\\icon.png' }

test.each([
  [{ endpoint: ' /cloud/v2/x ' }, { method: 'GET', endpoint: '/cloud/v2/x' }],
  [
    { method: 'patch', endpoint: '/x', body: { a: 1 } },
    { method: 'PATCH', endpoint: '/x', body: '{"a":1}' },
  ],
  [
    { endpoint: '/x', body: {} },
    { method: 'GET', endpoint: '/x' },
  ],
  [
    { method: 'POST', endpoint: '/x', body: {} },
    { method: 'POST', endpoint: '/x', body: '{}' },
  ],
  [
    { method: 'POST', endpoint: '/x', body: ' {"a": 1}' },
    { method: 'POST', endpoint: '/x', body: ' {"a": 1}' },
  ],
  [
    { endpoint: '/x/..y?a=../b', body: '' },
    { method: 'GET', endpoint: '/x/..y?a=../b' },
  ],
  [
    { method: 'POST', endpoint: '/x', scopes: ['a b', ...'0123456789ab'], files: [file] },
    { method: 'POST', endpoint: '/x', scopes: [...'0123456789'], files: [file] },
  ],
])('the call %j is ready for Studio', (input, request) => {
  expect(buildCloudRequest(input)).toEqual({ ok: true, request })
})

test.each([
  [{ method: 'HEAD', endpoint: '/x' }, 'method must be one of'],
  [{ endpoint: '' }, 'endpoint is required'],
  [{ endpoint: '//evil.example' }, 'without the host'],
  [{ endpoint: '/a/../b' }, 'plain URL path'],
  [{ endpoint: '/a b' }, 'plain URL path'],
  [{ endpoint: '/{universe}' }, 'placeholder in braces'],
  [{ endpoint: '/x', body: { a: 1 } }, 'GET takes no body'],
  [{ method: 'POST', endpoint: '/x', body: 'a=1' }, 'body must be JSON'],
  [{ method: 'POST', endpoint: '/x', files: [file, file, file, file, file] }, 'at most 4 files'],
  [{ method: 'DELETE', endpoint: '/x', files: [file] }, 'DELETE takes no files'],
  [{ method: 'POST', endpoint: '/x', files: [{ ...file, name: '1a' }] }, 'form field name'],
  [{ method: 'POST', endpoint: '/x', files: [{ ...file, path: 'art/icon.png' }] }, 'absolute path'],
  [{ method: 'POST', endpoint: '/x', files: [{ ...file, path: 'https://x/icon.png' }] }, 'absolute path'],
])('the call %j is refused', (input, error) => {
  expect(buildCloudRequest(input)).toEqual({ ok: false, error: expect.stringContaining(error) })
})

test.each([
  ['GET', '/anything', true],
  ['POST', '/toolbox-service/v2/assets:search?query=tree', true],
  ['POST', '/analytics-query-api/v1/universes/12/metrics', true],
  ['POST', '/cloud/v2/universes/12:publishMessage', false],
  ['DELETE', '/toolbox-service/v2/assets:search', false],
])('%s %s only reads: %s', (method, endpoint, reads) => {
  expect(isCloudRead(method, endpoint)).toBe(reads)
})

test('the open place stands in for its placeholders', () => {
  const endpoint = '/universes/{Universe}/places/{place}'
  expect(fillCloudPlaceholders(endpoint, { universeId: 7, placeId: 8 })).toEqual({
    ok: true,
    endpoint: '/universes/7/places/8',
  })
  expect(fillCloudPlaceholders(endpoint, { placeId: 8 })).toMatchObject({ error: expect.stringMatching('universe id') })
})

test.each([
  ['{"universeId":0,"placeId":12.7}', { placeId: 12 }],
  ['"{\\"universeId\\":3,\\"placeId\\":4}"', { universeId: 3, placeId: 4 }],
  ['nil', {}],
])('the ids in the reply %s', (reply, ids) => {
  expect(parseCloudIds(reply)).toEqual(ids)
})

test('a call travels with its Studio window and has a short name', () => {
  const request = { method: 'GET', endpoint: '/x' } as const
  expect(toStudioCloudArgs(request, 'w1')).toEqual({ ...request, studio_id: 'w1' })
  expect(describeCloudCall('get', `/${'a'.repeat(99)}?b`)).toBe(`GET /${'a'.repeat(86)}...`)
})
