import { createAssetLookup } from '../assets/asset-lookup.ts'
import { createGameLookup } from '../assets/game-lookup.ts'
import { createIconFinder } from '../assets/icons.ts'
import { createLocalImageServer } from '../assets/image-server.ts'
import { createDevforumSearch } from './docs/devforum-search.ts'
import { createDevforumReader } from './docs/devforum-thread.ts'
import { createOfficialDocsSearch } from './docs/official-docs.ts'

/** What the tools keep beyond one run: their clients of the web with their caches, and the image server. */
export const createToolServices = (outside: Parameters<typeof createDevforumSearch>[0] = {}) => ({
  assets: createAssetLookup(outside),
  games: createGameLookup(outside),
  findIcons: createIconFinder(),
  imageServer: createLocalImageServer(outside),
  searchOfficialDocs: createOfficialDocsSearch(outside),
  searchDevforum: createDevforumSearch(outside),
  readDevforumThread: createDevforumReader(outside),
})

export type ToolServices = ReturnType<typeof createToolServices>

/** All chats and all other agents share these, so that the DevForum's rate limit holds for the whole application. */
export const sharedToolServices = createToolServices()
