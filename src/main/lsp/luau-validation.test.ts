import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import {
  checkLuau,
  locateInSource,
  onlyNewDiagnostics,
  parseLuauDiagnostics,
  selectActionableAdvisories,
  validateLuauSource,
} from './luau-validation.ts'
import { resolveLuauLspResources } from './resources.ts'

const standIn = join(import.meta.dirname, '../../../stand-ins/luau-lsp')
const resources = resolveLuauLspResources({ env: { TESSELYN_LUAU_LSP_DIR: standIn } })
const patient = { resources, timeoutMs: 100_000 }

afterEach(() => vi.unstubAllEnvs())

test.each([
  ['local a = 1', []],
  ['local a = = 1', [1]],
  ['\n--!nonstrict\nlocal a = = 1', [3]],
])('the syntax errors of %j are on the lines %j', async (source, lines) => {
  const validation = await validateLuauSource(source, patient)
  expect(validation).toMatchObject({ ran: true, advisories: [] })
  expect(validation.syntaxErrors.map(({ line }) => line)).toEqual(lines)
})

test('a message names the lines of the source, and columns count characters', async () => {
  const { syntaxErrors } = await validateLuauSource('local a = 1\nlocal function open()\n  print(a)\n', patient)
  expect(syntaxErrors[0]?.message).toContain("to close 'function' at line 2")
  const finding = { line: 2, col: 21, category: 'SyntaxError', message: "Expected ')' (to close '(' at column 20)" }
  expect(locateInSource(finding, ['local a = "éé" ..(='], 1)).toMatchObject({
    line: 1,
    col: 19,
    message: "Expected ')' (to close '(' at column 18)",
  })
})

test.each([
  ['hang', 500, /^luau-lsp analyze timed out after 500ms$/],
  ['crash', patient.timeoutMs, /^luau-lsp exited 139 with no parseable diagnostics: segmentation fault$/],
])('an analyser that takes to a %s blocks nothing', async (fault, timeoutMs, reason) => {
  vi.stubEnv('LUAU_LSP_FAULT', fault)
  expect(await validateLuauSource('local a = = 1', { resources, timeoutMs })).toEqual({
    ran: false,
    syntaxErrors: [],
    advisories: [],
    unavailableReason: expect.stringMatching(reason),
  })
})

test('without definitions syntax errors are still found, and the result says what is missing', async () => {
  const options = { ...patient, resources: { ...resources, lacksDefinitions: true } }
  expect(await validateLuauSource('local a = = 1', options)).toMatchObject({
    syntaxErrors: [{ line: 1 }],
    incompleteReason: expect.stringContaining(resources.definitionsPath),
  })
})

test('only the first of very many findings are reported', async () => {
  vi.stubEnv('LUAU_LSP_FAULT', 'flood')
  expect((await validateLuauSource('', patient)).advisories).toHaveLength(15)
})

const at = (code: string, token: string, message: string, category = 'TypeError') => {
  const findings = parseLuauDiagnostics(
    `[INFO] ready\n/tmp/x.luau(1,${code.indexOf(token) + 1}): ${category}: ${message} \r\n`,
  )
  return selectActionableAdvisories(findings, code).map((finding) => finding.message)
}
const mismatch = "Expected this to be 'UDim2', but got 'number'"
const missing = (type: string) => `Key 'Foo' not found in external type '${type}'`

test.each([
  ['frame.Size = 5', '5', mismatch, true],
  ['if frame.Size == 5 then', '5', mismatch, false],
  ['move(frame, 5)', '5', mismatch, false],
  ['part.Foo = 1', 'part', missing('Part'), true],
  ['part:Foo()', 'part', missing('Part'), true],
  ['print(part.Foo)', 'part', missing('Part'), false],
  ['model.Foo = 1', 'model', missing('Model'), false],
  ['x()', 'x', "Unknown global 'x'", false],
])('the type error in "%s" at "%s"', (code, token, message, told) => {
  expect(at(code, token, message)).toEqual(told ? [message] : [])
})

test('lint findings are always reported', () => {
  expect(at('local a', 'a', "Variable 'a' is never used", 'LocalUnused')).toHaveLength(1)
})

test('an edit is only blamed for findings that it brought in', () => {
  const lint = (line: number) => ({ line, col: 1, category: 'LocalUnused', message: 'a' })
  expect(onlyNewDiagnostics([lint(1)], [lint(4), lint(9)])).toEqual([lint(9)])
})

test('a source on which the analyser hung is not given to it again', async () => {
  vi.stubEnv('TESSELYN_LUAU_LSP_DIR', standIn)
  vi.stubEnv('LUAU_LSP_FAULT', 'hang')
  const hung = await checkLuau('return 1', 500)
  vi.stubEnv('LUAU_LSP_FAULT', '')
  expect(hung.ran).toBe(false)
  expect(await checkLuau('return 1', patient.timeoutMs)).toBe(hung)
  expect(await checkLuau('return 2', patient.timeoutMs)).toMatchObject({ ran: true })
})
