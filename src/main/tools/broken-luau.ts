import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { checkLuau, formatDiagnostics, hasBlockingErrors } from '../lsp/luau-validation.ts'
import { errorResult } from './tool-result.ts'

/** The error result for code that Luau cannot parse. The sources go by the names that the model knows them by. */
export async function refuseBrokenLuau(sources: Record<string, string>): Promise<CallToolResult | undefined> {
  const written = Object.entries(sources).filter(([, source]) => source.trim())
  const checked = await Promise.all(
    written.map(async ([name, source]) => ({ name, validation: await checkLuau(source) })),
  )
  const broken = checked
    .filter(({ validation }) => hasBlockingErrors(validation))
    .map(
      ({ name, validation }) =>
        `${name} has SYNTAX errors. Fix and re-call:\n${formatDiagnostics(validation.syntaxErrors)}`,
    )
  return broken.length > 0 ? errorResult(`Not run: ${broken.join('\n')}`) : undefined
}
