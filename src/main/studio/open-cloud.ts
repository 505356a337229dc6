import { type Outcome, refuse } from '../../shared/outcome.ts'
import { isRecord, trimmedText } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { returnedString } from './luau.ts'

const CLOUD_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const
type CloudMethod = (typeof CLOUD_METHODS)[number]

/** A call to the live game that Studio makes for us, with the rights the user granted there. */
export interface CloudRequest {
  method: CloudMethod
  /** Path and query, without the host. */
  endpoint: string
  /** JSON text. */
  body?: string
  scopes?: string[]
  files?: { name: string; path: string }[]
}

/** The published game and place behind the open one, as far as there are any. */
export interface CloudIds {
  universeId?: number
  placeId?: number
}

const MAX_ENDPOINT_CHARS = 2000
const MAX_BODY_CHARS = 200_000
const MAX_SCOPES = 10
const MAX_FILES = 4
const FILE_NAME = /^[a-z][a-z0-9_-]{0,40}$/i

const READ_ONLY_POST_PATHS = [
  /^\/analytics-query-api\/v1\/universes\/\d+\/(?:metrics|dimension-values)$/,
  /^\/analytics-benchmark\/v1\/universes\/\d+\/benchmarks$/,
  /^\/toolbox-service\/v2\/assets:search$/,
  /^\/ads-management\/v1\/campaigns:batchGetStatus$/,
]

export const CLOUD_IDS_LUAU =
  'return game:GetService("HttpService"):JSONEncode({ universeId = game.GameId, placeId = game.PlaceId })'

export const CLOUD_UNAVAILABLE_MESSAGE =
  'This Studio does not offer Open Cloud through its MCP server (the open_cloud_invoke tool is missing). Do not retry. Tell the user that live-game data and settings need an up-to-date Roblox Studio with a published place open, or the Creator Dashboard.'

export const CLOUD_PERMISSION_HINT =
  'If this is a permission or scope error: only the user can allow it, in Studio under MCP (bottom right) > MCP Permissions, for this game. Say which permission is needed and stop; do not retry or look for another route. Badges, data store control, analytics alerts and legacy-* scopes are never available here.'

const cloudPath = (endpoint: string): string => endpoint.replace(/\?.*$/s, '')

/** Whether the call leaves the live game as it is. */
export const isCloudRead = (method: string, endpoint: string): boolean =>
  method === 'GET' || (method === 'POST' && READ_ONLY_POST_PATHS.some((path) => path.test(cloudPath(endpoint))))

export const cloudPlaceholders = (endpoint: string): { universe: boolean; place: boolean } => ({
  universe: /\{universe\}/i.test(endpoint),
  place: /\{place\}/i.test(endpoint),
})

export function fillCloudPlaceholders(
  endpoint: string,
  { universeId, placeId }: CloudIds,
): Outcome<{ endpoint: string }> {
  const { universe, place } = cloudPlaceholders(endpoint)
  if (universe && !universeId) {
    return refuse(
      'This place is not part of a published game yet (no universe id), so there is nothing to call. Publish it to Roblox first.',
    )
  }
  if (place && !placeId) {
    return refuse('This place has not been published yet (no place id). Publish it to Roblox first.')
  }
  return {
    ok: true,
    endpoint: endpoint.replace(/\{universe\}/gi, String(universeId)).replace(/\{place\}/gi, String(placeId)),
  }
}

function endpointFault(endpoint: string): string | undefined {
  if (!endpoint) return 'endpoint is required, e.g. "/cloud/v2/universes/{universe}".'
  if (endpoint.length > MAX_ENDPOINT_CHARS) return 'endpoint is too long.'
  if (!/^\/(?!\/)/.test(endpoint)) {
    return 'endpoint must be a path under https://apis.roblox.com that starts with "/", without the host.'
  }
  if (/[\s\\]/.test(endpoint) || cloudPath(endpoint).split('/').includes('..')) {
    return 'endpoint must be a plain URL path (no spaces, backslashes or "..").'
  }
  if (/[{}]/.test(endpoint)) {
    return 'endpoint still has a placeholder in braces. Only {universe} and {place} are filled in for you; put real ids in the rest.'
  }
}

function bodyText(body: unknown): Outcome<{ text: string }> {
  let text: string | undefined
  try {
    if (typeof body === 'string') JSON.parse(body)
    text = typeof body === 'string' ? body : JSON.stringify(body)
  } catch {
    if (typeof body === 'string') {
      return refuse('body must be JSON (an object, or a JSON-encoded string).')
    }
  }
  if (text === undefined) return refuse('body could not be encoded as JSON.')
  return text.length > MAX_BODY_CHARS ? { ok: false, error: 'body is too large.' } : { ok: true, text }
}

/** On this computer, from its root, a drive or a network share on. */
const localFilePath = (path: string): boolean =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no path holds one
  !/[\x00-\x1f]/.test(path) && /^(?:\/|\\\\|[a-z]:[\\/])/i.test(path)

/** Checks a request of the model. The error says how to correct it. */
export function buildCloudRequest(input: {
  method?: unknown
  endpoint?: unknown
  body?: unknown
  scopes?: unknown
  files?: unknown
}): Outcome<{ request: CloudRequest }> {
  const wanted = String(input.method ?? 'GET').toUpperCase()
  const method = CLOUD_METHODS.find((candidate) => candidate === wanted)
  if (!method) return refuse(`method must be one of ${CLOUD_METHODS.join(', ')}.`)
  const endpoint = trimmedText(input.endpoint)
  const fault = endpointFault(endpoint)
  if (fault) return refuse(fault)
  const request: CloudRequest = { method, endpoint }
  const carriesNothing = method === 'GET' || method === 'DELETE'

  // Some models fill in an empty object where no body is taken. Elsewhere it may be what the endpoint asks for.
  const isPlaceholder = carriesNothing && isRecord(input.body) && Object.keys(input.body).length === 0
  if (input.body !== undefined && input.body !== null && input.body !== '' && !isPlaceholder) {
    if (carriesNothing) return refuse(`${method} takes no body; put filters in the query string.`)
    const body = bodyText(input.body)
    if (!body.ok) return body
    request.body = body.text
  }

  const scopes = (Array.isArray(input.scopes) ? input.scopes : [])
    .filter((scope) => typeof scope === 'string' && /^[a-z0-9.:_*-]{1,80}$/i.test(scope))
    .slice(0, MAX_SCOPES)
  if (scopes.length > 0) request.scopes = scopes

  const files = (Array.isArray(input.files) ? input.files : []).map((file) => ({
    name: isRecord(file) ? trimmedText(file.name) : '',
    path: isRecord(file) ? trimmedText(file.path) : '',
  }))
  if (files.length > MAX_FILES) return refuse(`at most ${MAX_FILES} files.`)
  if (files.length > 0) {
    if (carriesNothing) return refuse(`${method} takes no files. An upload is cloud_write with POST, PUT or PATCH.`)
    for (const { name, path } of files) {
      if (!FILE_NAME.test(name)) {
        return refuse('each file needs a form field name such as "fileContent" or "imageFile".')
      }
      if (path.length > MAX_ENDPOINT_CHARS || !localFilePath(path)) {
        return refuse(
          'each file path must be an absolute path in a folder the user approved in Studio (MCP Permissions). URLs and relative paths are refused.',
        )
      }
    }
    request.files = files
  }
  return { ok: true, request }
}

/** The arguments of Studio's "open_cloud_invoke". */
export const toStudioCloudArgs = (request: CloudRequest, studioId: string) => ({ ...request, studio_id: studioId })

/** Reads the reply to `CLOUD_IDS_LUAU`; an unpublished place has zeros. */
export function parseCloudIds(reply: string): CloudIds {
  const ids: CloudIds = {}
  try {
    const record = JSON.parse(returnedString(reply).match(/\{[^{}]*\}/)?.[0] ?? '{}')
    for (const key of ['universeId', 'placeId'] as const) {
      const id = record[key]
      if (typeof id === 'number' && Number.isFinite(id) && id >= 1) ids[key] = Math.floor(id)
    }
  } catch {
    // Without a readable reply no id is known.
  }
  return ids
}

/** The call in a few words, for the card that asks the user about it. */
export function describeCloudCall(method: string, endpoint: string): string {
  const path = cloudPath(endpoint)
  return `${method.toUpperCase()} ${path.length > 90 ? `${cutHead(path, 87)}...` : path}`
}
