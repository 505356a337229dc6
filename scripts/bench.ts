// Runs the benchmarks in bench/, or those that are named: `npm run bench -- window tools`.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join, parse } from 'node:path'
import { needBrowser } from './need-browser.ts'
import { needNetcat } from './need-netcat.ts'

/** Code that the benchmarks share. */
const HELPERS = ['compare']

const all = readdirSync('bench')
  .filter((file) => file.endsWith('.ts'))
  .map((file) => parse(file).name)
  .filter((name) => !HELPERS.includes(name))
const named = process.argv.slice(2)

needBrowser()
needNetcat()
console.log('Building Orvane, then measuring …')
await import('./build.ts')

// Each in a process of its own, so that none measures the garbage or the warm caches of another.
const failed = (named.length > 0 ? named : all).filter((name) => {
  console.log(`\n${name}`)
  const args = ['--expose-gc', '--import', 'tsx', join('bench', `${name}.ts`)]
  return spawnSync(process.execPath, args, { stdio: 'inherit' }).status !== 0
})
if (failed.length > 0) console.error(`\nFailed: ${failed.join(', ')}`)
process.exit(failed.length > 0 ? 1 : 0)
