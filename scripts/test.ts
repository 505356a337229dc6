// Runs everything: types and lint, then the unit, page and end-to-end tests.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { findOnPath } from '../src/platform/chromium/programs.ts'
import { needBlender } from './need-blender.ts'
import { installPackage, needBrowser } from './need-browser.ts'
import { needNetcat } from './need-netcat.ts'
import { UNIX_ONLY_TESTS } from './unix-only-tests.ts'

/**
 * The part of Vitest's JSON report that is read here. A file's `status` is kept apart from those
 * of its tests, because a file can fail without having run one.
 */
interface Results {
  numPassedTests: number
  numFailedTests: number
  testResults: { name: string; status: string; assertionResults: { status: string }[] }[]
}

/**
 * True only for exit code 0. A command ended by a signal has the status null and counts as failed.
 */
const run = (command: string) => spawnSync(command, { shell: true, stdio: 'inherit' }).status === 0

/** Vitest's own count; undefined when it ended before it could tell. */
function readResults(file: string): Results | undefined {
  // Covers both a report that was never written and one that is cut off or is no JSON.
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return undefined
  }
}

needBrowser()
if (!needBlender()) {
  console.log('No Blender found: the tests that need one (src/main/blender, tools/blender, e2e/blender) are left out.')
  // In CI a missing Blender ends the run with code 1; elsewhere the tests go on without it.
  if (process.env.CI) process.exit(1)
}
needNetcat()
if (!findOnPath(['ps'])) installPackage('procps', 'ps')
let passed = 0
let failed = 0

console.log('Checking types and lint …')
// Types and lint together count as one test: if they pass and Vitest reports 120 passed and 2
// failed, the last line says "121 passed, 2 failed" and the exit code is 1.
if (run('npm run -s check')) passed += 1
else failed += 1

/**
 * A new folder for each run, so that a report of an earlier run cannot be taken for this one's.
 */
const file = join(mkdtempSync(join(tmpdir(), 'orvane-tests-')), 'results.json')
const isGood = run(`vitest run --reporter=default --reporter=json --outputFile.json="${file}"`)
const results = readResults(file)
// Without a report both counts stay as they were; the exit status in `isGood` then still turns the
// run into a failure.
passed += results?.numPassedTests ?? 0
failed += results?.numFailedTests ?? 0
// Files that did not even load.
failed +=
  results?.testResults.filter((file) => file.status === 'failed' && file.assertionResults.length === 0).length ?? 0
// An error outside every test, or no result at all.
if (!isGood && failed === 0) failed = 1

const leftOut = process.platform === 'win32' ? UNIX_ONLY_TESTS.map((name) => `all of ${name}`) : []
for (const { name, assertionResults } of results?.testResults ?? []) {
  const count = assertionResults.filter(({ status }) => status === 'skipped' || status === 'pending').length
  if (count > 0) leftOut.push(`${count} of ${relative('.', name)}`)
}
if (leftOut.length > 0) console.log(`\nTests left out on this machine:\n  ${leftOut.join('\n  ')}`)

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
