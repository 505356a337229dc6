import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { resolveClaudeCodeExecutable } from '../src/main/agent/runtime/runtime-program.ts'

/** The agent runtime's program is Claude Code itself. */
export const CLAUDE_CODE = resolveClaudeCodeExecutable({}) ?? 'claude'

/** Settings under which the application believes that it runs on a Mac, and still finds this machine's binaries. */
function macEnvironment(home: string): Record<string, string> {
  if (process.platform === 'darwin') return {}
  const preload = join(home, 'as-mac.cjs')
  writeFileSync(
    preload,
    `delete process.env.NODE_OPTIONS
    require(${JSON.stringify(createRequire(import.meta.url).resolve('sharp'))})
    Object.defineProperty(process, 'platform', { value: 'darwin' })`,
  )
  const packages = join(home, 'packages')
  mkdirSync(join(packages, '@anthropic-ai'), { recursive: true })
  symlinkSync(dirname(CLAUDE_CODE), join(packages, `@anthropic-ai/claude-agent-sdk-darwin-${process.arch}`))
  return { NODE_OPTIONS: `--require ${JSON.stringify(preload)}`, NODE_PATH: packages }
}

/** The home folder of a Mac user who has Claude Code, with `env` for an application that is to run there. */
export function createMacHome(claudeConfig: object = {}) {
  const home = mkdtempSync(join(tmpdir(), 'orvane-mac-'))
  const claudeJson = join(home, '.claude.json')
  writeFileSync(claudeJson, JSON.stringify(claudeConfig))
  const claudeServers = () => JSON.parse(readFileSync(claudeJson, 'utf8')).mcpServers

  return {
    home,
    env: { ...macEnvironment(home), HOME: home },
    claudeServers,

    /** Connects as a client does, by the entry that the application wrote. */
    async connectClient() {
      const transport = new StdioClientTransport(claudeServers().orvane)
      const client = new Client({ name: 'outside', version: '1' })
      await client.connect(transport)
      return { client, launcherPid: transport.pid }
    },
  }
}
