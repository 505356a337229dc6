import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveStudioMcpCommand, workingFolderOf } from './locate.ts'

const MAC_PROGRAM = '/Applications/RobloxStudio.app/Contents/MacOS/StudioMCP'
const OWN_MAC_PROGRAM = join(homedir(), MAC_PROGRAM)

test.each([
  ['linux', {}, { command: '', args: [] }],
  ['linux', { TESSELYN_STUDIOMCP_PATH: '/opt/studio.cmd' }, { command: '/opt/studio.cmd', args: [] }],
  ['win32', { LOCALAPPDATA: 'C:/A & B (x)' }, { command: join('C:/A & B (x)', 'Roblox', 'mcp.bat'), args: [] }],
] as const)('on %s with %j Studio is started by %j', (platform, env, command) => {
  expect(resolveStudioMcpCommand({ platform, env, exists: () => true })).toMatchObject(command)
})

test.each([
  ['for everybody', [MAC_PROGRAM, OWN_MAC_PROGRAM], MAC_PROGRAM, true],
  ['for one user only', [OWN_MAC_PROGRAM], OWN_MAC_PROGRAM, true],
  ['not at all', [], MAC_PROGRAM, false],
])('on a Mac with Studio installed %s', (_, installed, command, found) => {
  const exists = (path: string) => installed.includes(path)
  expect(resolveStudioMcpCommand({ platform: 'darwin', env: {}, exists })).toEqual({ command, args: [], found })
})

test.each([
  ['C:\\Users\\A & B\\Roblox\\mcp.bat', 'C:\\Users\\A & B\\Roblox'],
  [MAC_PROGRAM, undefined],
])('%s runs in the folder %s', (command, folder) => {
  expect(workingFolderOf(command)).toBe(folder)
})
