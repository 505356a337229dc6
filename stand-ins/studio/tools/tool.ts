import { z } from 'zod'
import type { Faults } from '../faults.ts'
import type { Place, Side } from '../place.ts'
import type { ServerForm } from '../server-form.ts'

export type Content = { type: 'text'; text: string } | { type: 'image'; data: string; mimeType: string }

/** What a tool works with: the place that the call is meant for, and how Studio behaves. */
export interface ToolContext {
  place: Place
  form: ServerForm
  faults: Faults
}

/** A thrown error becomes a reply that is flagged as one. */
export interface Tool {
  description: string
  inputSchema: { type: 'object'; properties: Record<string, object>; required?: string[] }
  run(input: unknown, context: ToolContext): Promise<string | Content[]>
}

export function tool<Input extends z.ZodObject>(
  description: string,
  input: Input,
  run: (input: z.infer<Input>, context: ToolContext) => Promise<string | Content[]>,
): Tool {
  return {
    description,
    inputSchema: z.toJSONSchema(input, { io: 'input' }) as Tool['inputSchema'],
    run(given, context) {
      const checked = input.safeParse(given)
      if (!checked.success) throw new Error(z.prettifyError(checked.error))
      return run(checked.data, context)
    },
  }
}

export const side = z.enum(['Edit', 'Server', 'Client'])

const sidesOf = async (place: Place) => (await place.ask('sides')) as Side[]

/** The data models that tools can reach. While the game runs, Edit is locked, except in the older form. */
export async function sidesFor(place: Place, form: ServerForm): Promise<Side[]> {
  const sides = await sidesOf(place)
  if (form === 'older' || sides.length === 1) return sides
  return sides.filter((name) => name !== 'Edit').reverse()
}

/** The data model in the viewport, which reading tools look at: while the game runs, its client. */
export const shownSide = async (place: Place) => (await sidesOf(place)).at(-1) ?? 'Edit'

/** Where tools work that take no data model. The older form still reaches the saved place while the game runs. */
export const unnamedSide = async ({ place, form }: Pick<ToolContext, 'place' | 'form'>): Promise<Side> =>
  form === 'older' ? 'Edit' : shownSide(place)
