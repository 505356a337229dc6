/*
 * Checks which installation of the analyser is chosen, with `exists` replaced by a function over
 * made-up paths so that no real file is needed.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveLuauLspResources } from './resources.ts'

test('the analyser is taken from the first folder that holds it', () => {
  const folders = { env: { TESSELYN_LUAU_LSP_DIR: '/own' }, platform: 'linux', applicationFolder: '/orvane' } as const
  const shipped = join('/orvane', 'resources', 'luau-lsp')
  const exists = (path: string) => path === join(shipped, 'luau-lsp')
  expect(resolveLuauLspResources({ ...folders, exists })).toMatchObject({ dir: shipped, found: true })
  // With nothing found, `dir` falls back to the first candidate, the user's own folder.
  expect(resolveLuauLspResources({ ...folders, exists: () => false })).toMatchObject({ dir: '/own', found: false })
})

// On Windows a file without `.exe` is passed over, so the script is run. Definitions count as
// missing only beside the native program: the script lacks them too, yet reports false.
test.each([
  ['win32', ['luau-lsp.exe', 'luau-lsp.mjs', 'globalTypes.None.d.luau'], 'luau-lsp.exe', false],
  ['win32', ['luau-lsp', 'luau-lsp.mjs'], 'luau-lsp.mjs', false],
  ['darwin', ['luau-lsp'], 'luau-lsp', true],
])('on %s a folder with %j runs %s; definitions are missing: %s', (platform, files, program, lacksDefinitions) => {
  const exists = (path: string) => files.some((file) => path === join('/own', file))
  const resources = resolveLuauLspResources({ env: { TESSELYN_LUAU_LSP_DIR: '/own' }, platform, exists })
  expect(resources).toMatchObject({ found: true, binPath: join('/own', program), lacksDefinitions })
})
