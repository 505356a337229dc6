/** What the rail beside a chat shows. */
export type RailTab = 'plan' | 'subagents'
