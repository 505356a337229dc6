import type { Route } from './routes.ts'

export const PICTURE_HOST = 'tr.rbxcdn.com'

/** An entry of Roblox's thumbnails API. */
export const thumbnail = (targetId: number, size = '420x420') => ({
  targetId,
  state: 'Completed',
  imageUrl: `https://${PICTURE_HOST}/${targetId}/${size.replace('x', '/')}/Image/Png/noFilter`,
  version: 'TN3',
})

/** Each id has a plain colour of its own. */
export const pictureRoutes: Route[] = [
  [
    /^\/(\d+)\/(\d+)\/(\d+)\/Image\/Png\/noFilter$/,
    async (_, id, width, height) => {
      const { default: sharp } = await import('sharp')
      const background = `hsl(${(Number(id) * 47) % 360}, 55%, 55%)`
      const picture = sharp({ create: { width: Number(width), height: Number(height), channels: 3, background } })
      return { headers: { 'content-type': 'image/png' }, body: await picture.png().toBuffer() }
    },
  ],
]
