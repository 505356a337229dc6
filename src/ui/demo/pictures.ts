import avatar from './pictures/avatar.svg?raw'
import viewport from './pictures/viewport.svg?raw'

const dataUrlOf = (svg: string) => `data:image/svg+xml;utf8,${encodeURIComponent(svg)}`

/** What the agent saw in Studio. */
export const seenPicture = () => dataUrlOf(viewport)

export const AVATAR = dataUrlOf(avatar)
