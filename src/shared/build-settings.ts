/** Addresses to set before Orvane is built for others. The window leaves out what has no address. */

/** The product's own site. Requests to Roblox's documentation and forum name it in their user agent. */
export const PRODUCT_SITE_URL = ''

/** The community's server. */
export const DISCORD_INVITE_URL: string = ''

/** Where the films of the guides lie, such as "https://media.example.com". The page may play films from there alone. */
export const MEDIA_ORIGIN: string = ''

/** The site that has the pages /privacy and /terms, such as "https://example.com". */
export const LEGAL_SITE_URL: string = ''

/** Chats that are exported for the support are encrypted to this RSA key (3072 bits): base64 of its SPKI form. */
export const EXPORT_PUBLIC_KEY: string = ''

/** Where the settings send users who have no outside coding agent yet. */
export const CLAUDE_CODE_URL = 'https://claude.com/claude-code'
