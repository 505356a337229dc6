// Runs a script of this folder, after bringing the packages if they are missing or old. Needs Node alone.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

// The versions that `engines` in package.json names. npm does not check them before it runs a script.
const [major, minor] = process.versions.node.split('.').map(Number)
if (!(major > 22 || (major === 22 && minor >= 22) || (major === 20 && minor >= 20))) {
  console.warn(`Orvane needs Node 20.20, or 22.22 or later. This is ${process.versions.node}, with which it may fail.`)
}

const root = fileURLToPath(new URL('..', import.meta.url))
const [name, ...args] = process.argv.slice(2)

function hasAllPackages() {
  try {
    const packagesOf = (path) => JSON.parse(readFileSync(join(root, path), 'utf8')).packages
    const present = packagesOf('node_modules/.package-lock.json')
    return Object.entries(packagesOf('package-lock.json')).every(([path, { version, optional }]) => {
      const found = present[path]?.version
      return path === '' || found === version || (optional && !found)
    })
  } catch {
    return false
  }
}

// Ctrl+C reaches the program as well, which then ends in its own order.
process.on('SIGINT', () => {})

const options = { cwd: root, stdio: 'inherit' }

function exitCode({ status, error }) {
  if (error) console.error(error.message)
  return status ?? 1
}

if (!hasAllPackages()) {
  console.log('Installing the packages …')
  const how = existsSync(join(root, 'node_modules')) ? 'install' : 'ci'
  // On Windows npm is a batch file, which needs a shell. Node warns about a shell that gets a list of arguments.
  const status = exitCode(spawnSync(`npm ${how} --no-audit --no-fund --loglevel=error`, { ...options, shell: true }))
  if (status !== 0) process.exit(status)
}
process.exit(
  exitCode(spawnSync(process.execPath, ['--import', 'tsx', join('scripts', `${name}.ts`), ...args], options)),
)
