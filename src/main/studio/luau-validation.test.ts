import { expect, test } from 'vitest'
import { onlyNewDiagnostics, parseLuauDiagnostics, selectActionableAdvisories } from './luau-validation.ts'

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

test('lint findings are always told', () => {
  expect(at('local a', 'a', "Variable 'a' is never used", 'LocalUnused')).toHaveLength(1)
})

test('an edit is only blamed for findings that it brought in', () => {
  const lint = (line: number) => ({ line, col: 1, category: 'LocalUnused', message: 'a' })
  expect(onlyNewDiagnostics([lint(1)], [lint(4), lint(9)])).toEqual([lint(9)])
})
