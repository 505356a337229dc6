import type { StudioLink } from '../studio/client.ts'
import { gameTreeNodes } from '../studio/game-tree.ts'
import { markTestCode, TEST_MARK } from '../studio/own-games.ts'
import { removeHarness } from './harness-scripts.ts'
import { removeCaptureScripts } from './motion-scripts.ts'

/** The name of every script that a playtest or a motion capture installs begins so. */
const NAME_PREFIX = 'Tesselyn_Playtest'

/** Removes what a crash in the middle of a test left in the place. A place without any is only read. */
export async function removeLeftoverScripts(studio: StudioLink, isIdle: () => boolean): Promise<void> {
  const code = `if ${TEST_MARK} then ${markTestCode(false)} end`
  if (isIdle()) await studio.call('execute_luau', { code, datamodel_type: 'Edit' })
  const found = await studio.call('search_game_tree', { keywords: NAME_PREFIX, max_depth: 3, datamodel_type: 'Edit' })
  if (!gameTreeNodes(found)?.some(({ name }) => name?.startsWith(NAME_PREFIX))) return
  // A test that has begun meanwhile needs its scripts.
  for (const remove of [removeHarness, removeCaptureScripts]) if (isIdle()) await remove(studio)
}
