import { z } from 'zod'
import { referencePage } from '../reference-page.ts'
import { tool } from './tool.ts'

/** The live game's settings, by universe. They change when somebody writes to them. */
const games = new Map<string, Record<string, unknown>>()

const GAME = /^\/cloud\/v2\/universes\/(\d+)(?:\?.*)?$/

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
      studio_id: z.string().optional(),
    }),
    async ({ method, endpoint, body }, { place }) => {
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
      if (method === 'PATCH') Object.assign(game, JSON.parse(body ?? '{}'))
      games.set(id, game)
      return JSON.stringify(game)
    },
  ),
}
