import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveLuauLspResources } from './resources.ts'

test('the analyser is taken from the first folder that holds it', () => {
  const folders = { env: { TESSELYN_LUAU_LSP_DIR: '/own' }, platform: 'linux', applicationFolder: '/orvane' } as const
  const shipped = join('/orvane', 'resources', 'luau-lsp')
  const exists = (path: string) => path === join(shipped, 'luau-lsp')
  expect(resolveLuauLspResources({ ...folders, exists })).toMatchObject({ dir: shipped, found: true })
  expect(resolveLuauLspResources({ ...folders, exists: () => false })).toMatchObject({ dir: '/own', found: false })
})
