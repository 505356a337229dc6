import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { errorMessage, type Outcome, refuse } from '../../shared/outcome.ts'
import { cutHead } from '../../shared/text.ts'
import { runProgram } from '../run-program.ts'
import { isNodeScript, type LuauLspResources, resolveLuauLspResources } from './resources.ts'

export interface LuauDiagnostic {
  line: number
  col: number
  /** "SyntaxError", "TypeError" or the name of a lint rule. */
  category: string
  message: string
}

export interface LuauValidation {
  ran: boolean
  syntaxErrors: LuauDiagnostic[]
  /** Lint findings, and the few type errors that point at a real defect. */
  advisories: LuauDiagnostic[]
  unavailableReason?: string
  /** Set when the analyser ran but could not check Roblox's types. */
  incompleteReason?: string
}

const STRICT_HEADER = '--!strict\n'
const MAX_DIAGS_EACH = 15
const ANALYZE_TIMEOUT_MS = 15_000
const MAX_OUTPUT_BYTES = 8 * 1024 * 1024
const MAX_SHOWN_OUTPUT = 300

const DIAG_RE = /\((\d+),(\d+)\):\s*([a-z]+):\s*(.*)$/i

/** On these, a member that the analyser does not know is most likely a child found by its name. */
const CHILD_RECEIVERS =
  /^(?:Instance|DataModel|LuaSourceContainer|Workspace|Players|Lighting|ReplicatedStorage|ReplicatedFirst|ServerStorage|ServerScriptService|StarterGui|StarterPack|StarterPlayer|StarterPlayerScripts|StarterCharacterScripts|SoundService|Teams|Player|Model|Folder|Enum\..*)$/
const DATATYPE =
  '(?:Enum\\.\\w+|string|number|boolean|Color3|UDim2|UDim|Vector2|Vector3|CFrame|Font|NumberSequence|ColorSequence|Rect)'
const DATATYPE_MISMATCH = new RegExp(`^Expected this to be '${DATATYPE}', but got '${DATATYPE}'$`)
const MISSING_KEY = /^Key '(.+)' not found in external type '(.+)'$/
const PROPERTY_ASSIGNMENT = /(?:^|[^=~<>])\.[a-z_]\w*\s*=\s*$/i

export const hasBlockingErrors = (validation: LuauValidation): boolean =>
  validation.ran && validation.syntaxErrors.length > 0

export const formatDiagnostics = (diagnostics: LuauDiagnostic[]): string =>
  diagnostics.map(({ line, col, category, message }) => `  L${line}:${col} ${category}: ${message}`).join('\n')

/** A module that the analyser cannot find is no fault of the script: it does not see the place. */
export const isActionableAdvisory = ({ category, message }: LuauDiagnostic): boolean =>
  category !== 'TypeError' || !message.startsWith('Unknown require:')

/** The findings that an edit brought in; its lines may have moved all others. */
export function onlyNewDiagnostics(before: LuauDiagnostic[], after: LuauDiagnostic[]): LuauDiagnostic[] {
  const kind = ({ category, message }: LuauDiagnostic) => `${category}: ${message}`
  const known = before.map(kind)
  return after.filter((diagnostic) => {
    const index = known.indexOf(kind(diagnostic))
    if (index >= 0) known.splice(index, 1)
    return index < 0
  })
}

export const parseLuauDiagnostics = (output: string): LuauDiagnostic[] =>
  output.split('\n').flatMap((line) => {
    const [, at, col, category = '', message = ''] = line.startsWith('[') ? [] : (line.trimEnd().match(DIAG_RE) ?? [])
    return at ? [{ line: Number(at), col: Number(col), category, message: message.trim() }] : []
  })

function isRealTypeError({ line, col, message }: LuauDiagnostic, sourceLines: string[]): boolean {
  const code = sourceLines[line - 1] ?? ''
  if (DATATYPE_MISMATCH.test(message)) return PROPERTY_ASSIGNMENT.test(code.slice(0, col - 1))
  const [, key, type = ''] = message.match(MISSING_KEY) ?? []
  if (!key || CHILD_RECEIVERS.test(type)) return false
  const rest = code.slice(col - 1)
  const read = rest.indexOf(`.${key}`)
  const call = rest.indexOf(`:${key}`)
  if (call >= 0 && (read < 0 || call < read)) return true
  return read >= 0 && /^\s*=(?!=)/.test(rest.slice(read + key.length + 1))
}

/** Strict checking calls much wrong that works in Roblox; what is left is worth the model's time. */
export function selectActionableAdvisories(diagnostics: LuauDiagnostic[], source: string): LuauDiagnostic[] {
  const lines = source.split('\n')
  const isTypeError = ({ category }: LuauDiagnostic) => category === 'TypeError'
  return [
    ...diagnostics.filter((diagnostic) => isTypeError(diagnostic) && isRealTypeError(diagnostic, lines)),
    ...diagnostics.filter((diagnostic) => !isTypeError(diagnostic)),
  ]
}

/** The analyser counts the lines of the header too, and columns in bytes; also inside its messages. */
export function locateInSource(diagnostic: LuauDiagnostic, sourceLines: string[], headerLines: number): LuauDiagnostic {
  const line = diagnostic.line - headerLines
  const bytes = Buffer.from(sourceLines[line - 1] ?? '')
  const column = (byte: number) => {
    const before = bytes.subarray(0, byte - 1)
    return byte - before.length + before.toString().length
  }
  const message = diagnostic.message
    .replace(/(?<=\b(?:at|on) line )\d+/g, (number) => String(Number(number) - headerLines))
    .replace(/(?<=\bat column )\d+/g, (number) => String(column(Number(number))))
  return { ...diagnostic, line, col: column(diagnostic.col), message }
}

const timeoutReason = (timeoutMs: number) => `luau-lsp analyze timed out after ${timeoutMs}ms`

const unavailable = (unavailableReason: string): LuauValidation => ({
  ran: false,
  syntaxErrors: [],
  advisories: [],
  unavailableReason,
})

/** Runs the analyser and returns its error stream and exit code. */
async function analyze(
  { binPath, definitionsPath }: LuauLspResources,
  file: string,
  timeout: number,
): Promise<Outcome<{ output: string; code: number }>> {
  const args = ['analyze', `--definitions:@roblox=${definitionsPath}`, '--no-flags-enabled', file]
  const limits = { timeout, killSignal: 'SIGKILL', maxBuffer: MAX_OUTPUT_BYTES } as const
  const [program, ...before] = isNodeScript(binPath) ? [process.execPath, binPath] : [binPath]
  // With this variable Electron's program runs a script as Node does.
  const env = { ...process.env, ELECTRON_RUN_AS_NODE: '1' }
  const { stderr: output, failure } = await runProgram(program, [...before, ...args], { ...limits, env })
  if (!failure) return { ok: true, output, code: 0 }
  const overflowed = failure.code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER'
  if (failure.killed && !overflowed) return refuse(timeoutReason(timeout))
  if (!output) return refuse(`luau-lsp analyze failed to run: ${failure.message || 'unknown error'}`)
  return { ok: true, output, code: typeof failure.code === 'number' ? failure.code : 1 }
}

/** Checks a source before it reaches Studio. Never fails: without an analyser nothing is blocked, and the answer says so. */
export async function validateLuauSource(
  source: string,
  { resources = resolveLuauLspResources(), timeoutMs = ANALYZE_TIMEOUT_MS } = {},
): Promise<LuauValidation> {
  if (!resources.found) {
    return unavailable(
      `luau-lsp not provisioned at ${resources.dir} — install luau-lsp and its Roblox type definitions in that folder`,
    )
  }
  let folder: string | undefined
  try {
    folder = await mkdtemp(join(tmpdir(), 'tesselyn-validate-'))
    const file = join(folder, 'source.luau')
    const header = /^\s*--!/.test(source) ? '' : STRICT_HEADER
    await writeFile(file, header + source)

    const analysis = await analyze(resources, file, timeoutMs)
    if (!analysis.ok) return unavailable(analysis.error)
    const found = parseLuauDiagnostics(analysis.output)
    if (analysis.code !== 0 && found.length === 0) {
      const shown = cutHead(analysis.output.trim(), MAX_SHOWN_OUTPUT)
      return unavailable(`luau-lsp exited ${analysis.code} with no parseable diagnostics: ${shown}`)
    }
    const lines = source.split('\n')
    const diagnostics = found
      .map((diagnostic) => locateInSource(diagnostic, lines, header ? 1 : 0))
      .filter(({ line }) => line >= 1)
    const isSyntaxError = ({ category }: LuauDiagnostic) => category === 'SyntaxError'
    const others = diagnostics.filter((diagnostic) => !isSyntaxError(diagnostic))
    return {
      ran: true,
      syntaxErrors: diagnostics.filter(isSyntaxError).slice(0, MAX_DIAGS_EACH),
      advisories: selectActionableAdvisories(others, source).slice(0, MAX_DIAGS_EACH),
      ...(resources.lacksDefinitions && {
        incompleteReason: `the Roblox type definitions are missing at ${resources.definitionsPath}`,
      }),
    }
  } catch (cause) {
    return unavailable(`validation error: ${errorMessage(cause)}`)
  } finally {
    if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

const MAX_REMEMBERED = 8
const remembered = new Map<string, LuauValidation>()

/**
 * An edit is looked at several times on its way into Studio; its source needs the analyser only once. A source on which
 * the analyser has hung is not tried again.
 */
export async function checkLuau(source: string, timeoutMs = ANALYZE_TIMEOUT_MS): Promise<LuauValidation> {
  const known = remembered.get(source)
  if (known) return known
  const validation = await validateLuauSource(source, { timeoutMs })
  if (!validation.ran && validation.unavailableReason !== timeoutReason(timeoutMs)) return validation
  const [oldest = source] = remembered.keys()
  if (remembered.size === MAX_REMEMBERED) remembered.delete(oldest)
  remembered.set(source, validation)
  return validation
}
