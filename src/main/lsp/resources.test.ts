import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveLuauLspResources } from './resources.ts'

test('the analyser is taken from the first folder that holds it', () => {
  const folders = { env: { TESSELYN_LUAU_LSP_DIR: '/own' }, platform: 'linux', workingFolder: '/work-folder' } as const
  const inWorkingFolder = join('/work-folder', 'resources', 'luau-lsp')
  const exists = (path: string) => path === join(inWorkingFolder, 'luau-lsp')
  expect(resolveLuauLspResources({ ...folders, exists })).toMatchObject({ dir: inWorkingFolder, found: true })
  expect(resolveLuauLspResources({ ...folders, exists: () => false })).toMatchObject({ dir: '/own', found: false })
})
