import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'

interface Machine {
  platform: NodeJS.Platform
  arch: string
  /** A Linux whose C library is not the usual one. */
  musl: boolean
}

const thisMachine = (): Machine => ({ platform: process.platform, arch: process.arch, musl: isLinuxMusl() })

function isLinuxMusl(): boolean {
  if (process.platform !== 'linux') return false
  const report = process.report.getReport() as { header?: { glibcVersionRuntime?: string } }
  return !report.header?.glibcVersionRuntime
}

/** The packages that may hold the program for this machine, the likeliest first. */
function programPackages({ platform, arch, musl }: Machine): string[] {
  const name = `@anthropic-ai/claude-agent-sdk-${platform}-${arch}`
  if (platform !== 'linux') return [name]
  return musl ? [`${name}-musl`, name] : [name, `${name}-musl`]
}

/** A program cannot start from inside the packed application; the packager leaves a copy beside it. */
const unpackedPath = (path: string): string => path.replace(/([\\/])app\.asar(?=[\\/])/, '$1app.asar.unpacked')

const runtimeRequire = () => createRequire(createRequire(import.meta.url).resolve('@anthropic-ai/claude-agent-sdk'))

/**
 * The agent runtime's program: the one shipped beside the application, else the installed package's. Nothing when there
 * is none; the runtime then says so itself.
 */
export function resolveClaudeCodeExecutable({
  resourcesPath,
  machine = thisMachine(),
  exists = existsSync,
  locate = (file: string) => runtimeRequire().resolve(file),
}: {
  /** Of the packaged application only. */
  resourcesPath?: string
  machine?: Machine
  exists?: (path: string) => boolean
  /** Finds a file of a package from where the runtime is installed; throws when it cannot. */
  locate?: (file: string) => string
}): string | undefined {
  const program = machine.platform === 'win32' ? 'claude.exe' : 'claude'
  const shipped = resourcesPath && join(resourcesPath, 'agent-sdk', program)
  if (shipped && exists(shipped)) return shipped

  for (const name of programPackages(machine)) {
    try {
      const path = unpackedPath(locate(`${name}/${program}`))
      if (exists(path)) return path
    } catch {
      // Only the packages for this kind of machine are installed.
    }
  }
}
