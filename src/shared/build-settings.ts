/** Addresses that whoever builds Orvane for others sets to their own. What has none is left out of the window. */

/** The product's own site. Requests to Roblox's documentation and forum name it in their user agent. */
export const PRODUCT_SITE_URL = ''

/** The community's server. */
export const DISCORD_INVITE_URL = 'https://discord.gg/orvane'

/** Where the films of the guides lie, such as "https://media.example.com". The page may play films from there alone. */
export const MEDIA_ORIGIN = ''
