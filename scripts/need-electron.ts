import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'

/** Electron's program. Its package holds only a script that downloads it and checks its digest. */
export function needElectron(): string {
  const require = createRequire(import.meta.url)
  if (!existsSync('node_modules/electron/path.txt')) console.log('Downloading Electron (once) …')
  const { status } = spawnSync(process.execPath, [require.resolve('electron/install.js')], { stdio: 'inherit' })
  // In Node the package exports the path of the program.
  if (status === 0) return require('electron')
  console.error('Electron could not be downloaded. Without --electron, Orvane opens in your Chrome, Chromium or Edge.')
  process.exit(1)
}
