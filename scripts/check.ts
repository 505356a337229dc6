// Types of each side, the lint with the order of layers, and unused code, side by side.
import { spawn } from 'node:child_process'

const checks = [
  ['tsc', '-p', 'src/main'],
  ['tsc', '-p', 'src/ui'],
  ['tsc', '-p', '.'],
  ['biome', 'check', '--error-on-warnings', '.'],
  ['knip', '--no-progress'],
]

const codes = await Promise.all(
  checks.map(
    (command) =>
      new Promise((done) => {
        spawn(command.join(' '), { stdio: 'inherit', shell: true }).on('close', done)
      }),
  ),
)
process.exit(codes.every((code) => code === 0) ? 0 : 1)
