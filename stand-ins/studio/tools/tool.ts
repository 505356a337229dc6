import { z } from 'zod'
import type { Faults } from '../faults.ts'
import type { Place, Side } from '../place.ts'

export type Content = { type: 'text'; text: string } | { type: 'image'; data: string; mimeType: string }

/** What a tool works with: the place that the caller made active, and how Studio misbehaves today. */
export interface ToolContext {
  place: Place
  faults: Faults
}

/** A thrown error becomes a reply that is flagged as one. */
export interface Tool {
  description: string
  inputSchema: object
  run(input: unknown, context: ToolContext): Promise<string | Content[]>
}

export function tool<Input extends z.ZodObject>(
  description: string,
  input: Input,
  run: (input: z.infer<Input>, context: ToolContext) => Promise<string | Content[]>,
): Tool {
  return {
    description,
    inputSchema: z.toJSONSchema(input),
    run(given, context) {
      const checked = input.safeParse(given)
      if (!checked.success) throw new Error(z.prettifyError(checked.error))
      return run(checked.data, context)
    },
  }
}

export const side = z.enum(['Edit', 'Server', 'Client'])

export const sidesOf = async (place: Place) => (await place.ask('sides')) as Side[]

/** The data model in the viewport, which reading tools look at: while the game runs, its client. */
export const shownSide = async (place: Place) => (await sidesOf(place)).at(-1) ?? 'Edit'
