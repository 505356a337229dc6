import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'

export const textResult = (text: string): CallToolResult => ({ content: [{ type: 'text', text }] })

/** How a tool refuses a call or reports its failure to the model. */
export const errorResult = (message: string): CallToolResult => ({ ...textResult(`Error: ${message}`), isError: true })
