// Ids that are all texts and must not be mistaken for each other.

declare const keyKind: unique symbol
type Key<Kind extends string> = string & { readonly [keyKind]: Kind }

export type RunId = Key<'run'>
/** One panel's conversation with the agent runtime: verification, console cursor, active skills. */
export type ChatKey = Key<'chat'>
/** A stored chat's plans, checklist and cards. */
export type PlanKey = Key<'plan'>
/** An open Studio window, not the Roblox place in it. */
export type StudioWindowId = Key<'studio window'>
