import { spawnSync } from 'node:child_process'
import { findBrowser, findOnPath, NO_BROWSER } from '../src/platform/chromium/programs.ts'

/** An installed browser; where there is none, the system's package manager brings one if it can. */
export function needBrowser(): string {
  const found = findBrowser()
  if (found) return found
  if (findOnPath(['apt-get']) && process.getuid?.() === 0) {
    console.log('Installing Chromium …')
    const install = 'apt-get update -qq && apt-get install -qq --no-install-recommends chromium'
    spawnSync(install, { shell: true, stdio: ['ignore', 'ignore', 'inherit'] })
  }
  const browser = findBrowser()
  if (browser) return browser
  console.error(NO_BROWSER)
  process.exit(1)
}
