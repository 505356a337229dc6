import { spawnSync } from 'node:child_process'
import { findBrowser, findOnPath, NO_BROWSER } from '../src/platform/chromium/programs.ts'

/** Installs a Debian package where this process may. */
export function installPackage(name: string, title: string): void {
  if (!findOnPath(['apt-get']) || process.getuid?.() !== 0) return
  console.log(`Installing ${title} …`)
  const install = `apt-get update -qq && apt-get install -qq --no-install-recommends ${name}`
  spawnSync(install, { shell: true, stdio: ['ignore', 'ignore', 'inherit'] })
}

/** An installed browser; where there is none, the system's package manager brings one if it can. */
export function needBrowser(): string {
  const found = findBrowser()
  if (found) return found
  installPackage('chromium', 'Chromium')
  const browser = findBrowser()
  if (browser) return browser
  console.error(NO_BROWSER)
  process.exit(1)
}
