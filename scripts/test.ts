// Runs everything: types and lint, then the unit, page and end-to-end tests on a fresh build.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { needBrowser } from './need-browser.ts'

interface Results {
  numPassedTests: number
  numFailedTests: number
  success: boolean
}

const run = (command: string) => spawnSync(command, { shell: true, stdio: 'inherit' }).status === 0

/** Vitest's own count; undefined when it ended before it could tell. */
function readResults(file: string): Results | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return undefined
  }
}

needBrowser()
let passed = 0
let failed = 0
const count = (isGood: boolean) => {
  if (isGood) passed += 1
  else failed += 1
}

console.log('Checking types and lint, building the application …')
count(run('npm run -s check'))
count(run('npm run -s build'))

const file = join(mkdtempSync(join(tmpdir(), 'orvane-tests-')), 'results.json')
const isGood = run(`vitest run --reporter=default --reporter=json --outputFile.json=${file}`)
const results = readResults(file)
passed += results?.numPassedTests ?? 0
failed += results?.numFailedTests ?? 0
// A test file that does not even load, or an error outside every test.
if (!isGood && !results?.numFailedTests) failed += 1

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
