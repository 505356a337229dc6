/**
 * How Studio's MCP server behaves:
 * - "current": since August 2026 each call names its window as "studio_id". One window needs no name, though the schemas
 *   ask for it.
 * - "strict": as "current", but where users report different things, this form does what is hardest for a client: a call
 *   always needs its "studio_id", and a tool that is not offered is refused by a flagged reply.
 * - "older": until August 2026 "set_active_studio" chose one window for all calls, and Edit stayed open during Play.
 */
export type ServerForm = 'current' | 'strict' | 'older'

/** A developer runs any test against another form by this variable. */
export const defaultForm = (): ServerForm => (process.env.STAND_IN_STUDIO_SERVER as ServerForm | undefined) ?? 'current'
