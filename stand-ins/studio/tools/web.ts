import { z } from 'zod'
import { referencePage } from '../reference-page.ts'
import { tool } from './tool.ts'

/** The live game's settings, by universe. They change when somebody writes to them. */
const games = new Map<string, Record<string, unknown>>()

const GAME = /^\/cloud\/v2\/universes\/(\d+)(?:\?.*)?$/

/** Open Cloud ignores these in a PATCH: a game's name and description are those of its start place. */
const READ_ONLY_FIELDS = ['path', 'displayName', 'description', 'visibility']

/** The fields of a PATCH that take effect: those in its `updateMask`, when it has one. */
function changesOf(endpoint: string, body = '{}') {
  const mask = new URLSearchParams(endpoint.split('?')[1]).get('updateMask')?.split(',')
  const takesEffect = (field: string) => !READ_ONLY_FIELDS.includes(field) && (mask?.includes(field) ?? true)
  return Object.fromEntries(Object.entries(JSON.parse(body)).filter(([field]) => takesEffect(field)))
}

/** Roblox takes these writes only as a form with the given fields. Studio sends a form only when there is a file. */
const FORMS: [endpoint: RegExp, fields: string[], answer: object][] = [
  [/^\/assets\/v1\/assets$/, ['request', 'fileContent'], { path: 'operations/1', done: false }],
  [/^\/game-passes\/v1\/universes\/\d+\/game-passes$/, ['name'], { gamePassId: 52 }],
  [/^\/developer-products\/v2\/universes\/\d+\/developer-products$/, ['name'], { productId: 41 }],
  [/^\/(?:game-passes\/v1|developer-products\/v2)\/universes\/\d+\/[a-z-]+\/\d+$/, [], {}],
]

function sendForm(endpoint: string, body = '{}', files: { name: string }[] = []): string | undefined {
  const form = FORMS.find(([path]) => path.test(endpoint))
  if (!form) return undefined
  if (files.length === 0) throw new Error('HTTP 415: Unsupported Media Type')
  const [, fields, answer] = form
  const given = [...Object.keys(JSON.parse(body)), ...files.map(({ name }) => name)]
  const missing = fields.find((field) => !given.includes(field))
  if (missing)
    throw new Error(JSON.stringify({ code: 'INVALID_ARGUMENT', message: `The field ${missing} is missing.` }))
  return JSON.stringify(answer)
}

export const webTools = {
  http_get: tool(
    'Reads a page of the documentation.',
    z.object({
      url: z.string(),
      query: z.string().optional(),
      context_lines: z.int().default(3),
      return_full: z.boolean().default(false),
    }),
    async ({ url, query, context_lines, return_full }) => {
      const page = referencePage(url)
      if (!page) throw new Error(`HTTP 404 for ${url}`)
      if (!query) return page
      const lines = page.split('\n')
      const hits = lines.flatMap((line, index) => (line.toLowerCase().includes(query.toLowerCase()) ? [index] : []))
      if (hits.length === 0) return `No matches for "${query}"`
      if (return_full) return page
      const isNear = (index: number) => hits.some((hit) => Math.abs(hit - index) <= context_lines)
      return lines.filter((_, index) => isNear(index)).join('\n')
    },
  ),

  open_cloud_invoke: tool(
    "Calls Roblox's Open Cloud for the live game.",
    z.object({
      method: z.string(),
      endpoint: z.string(),
      body: z.string().optional(),
      scopes: z.array(z.string()).optional(),
      files: z.array(z.object({ name: z.string(), path: z.string() })).optional(),
    }),
    async ({ method, endpoint, body, files }, { place }) => {
      const sent = method !== 'GET' && sendForm(endpoint, body, files)
      if (sent) return sent
      const id = GAME.exec(endpoint)?.[1]
      if (!id || !['GET', 'PATCH'].includes(method)) {
        throw new Error(JSON.stringify({ code: 'NOT_FOUND', message: `No resource at ${method} ${endpoint}` }))
      }
      const game = games.get(id) ?? {
        path: `universes/${id}`,
        displayName: place.name,
        description: '',
        visibility: 'PRIVATE',
        desktopEnabled: true,
        mobileEnabled: true,
      }
      if (method === 'PATCH') Object.assign(game, changesOf(endpoint, body))
      games.set(id, game)
      return JSON.stringify(game)
    },
  ),
}
