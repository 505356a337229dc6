import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { type ZodObject, type ZodRawShape, z } from 'zod'
import type { ServerToolName } from '../../shared/tool-names.ts'
import { ignoringPlaceholders } from './placeholders.ts'

/** A tool as the model is offered it. */
export interface Tool<Fields extends ZodRawShape = ZodRawShape> {
  description: string
  input: Fields
  /** For results that the agent runtime would otherwise replace with the head of a saved file. */
  maxResultChars?: number
  /**
   * Never throws for bad input or a failed call: the error result tells the model what to do next. The signal fires when
   * the result is no longer wanted.
   */
  run(input: z.output<ZodObject<Fields>>, signal: AbortSignal): Promise<CallToolResult> | CallToolResult
}

export type ToolRunner = (input: Record<string, unknown>, signal: AbortSignal) => Promise<CallToolResult>

export const runnerOf =
  (tool: Tool): ToolRunner =>
  async (input, signal) =>
    tool.run(input, signal)

/** Stands in for a tool's own `run`. */
export type CallHandler = (
  input: Record<string, unknown>,
  call: { toolUseId: string; signal: AbortSignal },
) => Promise<CallToolResult>

export const handlerOf =
  (tool: Tool): CallHandler =>
  (input, { signal }) =>
    runnerOf(tool)(input, signal)

/** What a module of tools offers, by their names in the catalogue; these decide the order. */
export type ToolGroup = Partial<Record<ServerToolName, Tool>>

/** Gives `run` the types of its fields. */
export const tool = <Fields extends ZodRawShape>(definition: Tool<Fields>): Tool => definition

/** Adds the tool to a server of the agent runtime. */
export const offerTool = (
  server: McpServer,
  name: string,
  tool: Tool,
  handle = handlerOf(tool),
  { alwaysLoad = true, readOnly = false } = {},
) =>
  server.registerTool(
    name,
    {
      description: tool.description,
      // Every schema would name its dialect, which the model reads as well.
      inputSchema: z.object(ignoringPlaceholders(tool.input)).meta({ $schema: undefined }),
      ...(readOnly && { annotations: { readOnlyHint: true } }),
      _meta: {
        // A subagent calls tools by their short names at once; that fails while their schemas are held back.
        ...(alwaysLoad && { 'anthropic/alwaysLoad': true }),
        ...(tool.maxResultChars && { 'anthropic/maxResultSizeChars': tool.maxResultChars }),
      },
    },
    (input, { _meta, signal }) => handle(input, { toolUseId: String(_meta?.['claudecode/toolUseId'] ?? ''), signal }),
  )

/** A whole number, whose schema leaves out the bounds of the type. */
export const wholeNumber = () => z.int().meta({ minimum: undefined, maximum: undefined })

export const positiveId = () => z.int().positive().meta({ maximum: undefined })

/** An optional number for which 0 makes no sense. The model's schema does not say so. */
export const optionalNonZero = <Field extends z.ZodType<number>>(field: Field) =>
  field.refine((value) => value !== 0).optional()

/** An id in a list whose tool uses the valid ones and reports the others to the model. */
export const expectedId = () => z.number().meta({ type: 'integer', exclusiveMinimum: 0 })

export const worldPoint = z.array(z.number()).length(3).optional()

/** A text that the model should send. The user may have said yes to a call without it, so that runs all the same. */
export const expectedText = (description: string) => z.string().catch('').meta({ default: undefined, description })

/** A field that Orvane writes into a call on its way: one that is not declared would be stripped. */
export const hostWritten = <Field extends z.ZodType>(field: Field) =>
  field.optional().meta({
    description: 'Set by Orvane. Never set it.',
    // The model need not know the field's content.
    ...{ type: undefined, items: undefined, enum: undefined, exclusiveMinimum: undefined },
  })
