import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveStudioMcpCommand, workingFolderOf } from './locate.ts'

test.each([
  ['darwin', {}, { command: '/Applications/RobloxStudio.app/Contents/MacOS/StudioMCP', args: [] }],
  ['linux', {}, { command: '', args: [] }],
  ['linux', { TESSELYN_STUDIOMCP_PATH: '/opt/studio.cmd' }, { command: '/opt/studio.cmd', args: [] }],
  ['win32', { LOCALAPPDATA: 'C:/A & B (x)' }, { command: join('C:/A & B (x)', 'Roblox', 'mcp.bat'), args: [] }],
] as const)('on %s with %j Studio is started by %j', (platform, env, command) => {
  expect(resolveStudioMcpCommand({ platform, env, exists: () => true })).toMatchObject(command)
})

test.each([
  ['C:\\Users\\A & B\\Roblox\\mcp.bat', 'C:\\Users\\A & B\\Roblox'],
  ['/Applications/RobloxStudio.app/Contents/MacOS/StudioMCP', undefined],
])('%s runs in the folder %s', (command, folder) => {
  expect(workingFolderOf(command)).toBe(folder)
})
