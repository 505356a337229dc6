import { expect, test } from 'vitest'
import { runProgram } from './run-program.ts'

test.each([
  ['does not exist', '/no/such/program'],
  // Node throws this failure at once, as it does that of a program for another processor.
  ['has too long a name', `/${'x'.repeat(5000)}`],
])('a program that %s is reported as a failure', async (_, program) => {
  expect(await runProgram(program, [])).toMatchObject({ stdout: '', failure: expect.any(Error) })
})
