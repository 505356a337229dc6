import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveStudioMcpCommand } from './locate.ts'

test.each([
  ['darwin', {}, { command: '/Applications/RobloxStudio.app/Contents/MacOS/StudioMCP', args: [] }],
  ['linux', {}, { command: '', args: [] }],
  ['linux', { TESSELYN_STUDIOMCP_PATH: '/opt/studio.cmd' }, { command: '/opt/studio.cmd', args: [] }],
  ['win32', { TESSELYN_STUDIOMCP_PATH: 'D:\\MCP.CMD' }, { command: 'cmd.exe', args: ['/c', 'D:\\MCP.CMD'] }],
  [
    'win32',
    { LOCALAPPDATA: 'C:/Local', ComSpec: 'C:/cmd.exe' },
    { command: 'C:/cmd.exe', args: ['/c', join('C:/Local', 'Roblox', 'mcp.bat')] },
  ],
] as const)('on %s with %j Studio is started by %j', (platform, env, command) => {
  expect(resolveStudioMcpCommand({ platform, env, exists: () => true })).toMatchObject(command)
})
