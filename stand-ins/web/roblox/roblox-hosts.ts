import { docsRoutes, forumRoutes } from './docs.ts'
import { discoveryRoutes, gameRoutes, gameThumbnailRoutes } from './games.ts'
import { PICTURE_HOST, pictureRoutes } from './pictures.ts'
import { answerBy } from './routes.ts'
import { assetThumbnailRoutes, catalogRoutes, economyRoutes, toolboxRoutes } from './store.ts'

/** Roblox's public sites and web APIs, with the store of the stand-in Studio, a few games, pages and forum topics. */
export const ROBLOX_HOSTS = {
  'apis.roblox.com': answerBy([...discoveryRoutes, ...toolboxRoutes]),
  'catalog.roblox.com': answerBy(catalogRoutes),
  'create.roblox.com': answerBy(docsRoutes),
  'devforum.roblox.com': answerBy(forumRoutes),
  'economy.roblox.com': answerBy(economyRoutes),
  'games.roblox.com': answerBy(gameRoutes),
  'thumbnails.roblox.com': answerBy([...assetThumbnailRoutes, ...gameThumbnailRoutes]),
  [PICTURE_HOST]: answerBy(pictureRoutes),
}
