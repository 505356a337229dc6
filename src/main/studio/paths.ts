/** The services under which a game keeps its scripts; everything else belongs to the engine. */
export const CONTENT_SERVICES = [
  'Workspace',
  'ReplicatedStorage',
  'ReplicatedFirst',
  'ServerScriptService',
  'ServerStorage',
  'StarterGui',
  'StarterPlayer',
  'StarterPack',
  'Lighting',
  'SoundService',
  'Teams',
  'Chat',
  'MaterialService',
  'TextChatService',
  'Players',
]

/** Luau also calls the service Workspace "workspace". All other names are case-sensitive. */
const withWorkspace = (path: string): string => path.replace(/^(game\.)?workspace(?=\.|$)/, '$1Workspace')

/** The path from the data model on. Blanks at its end stay: they may belong to the instance's name. */
export function fromGame(path: string): string {
  const start = withWorkspace(path.trimStart())
  return /^game\./i.test(start) ? start : `game.${start}`
}

/** The path as Studio's script tools want it: from the data model on, without blanks around it. */
export const toScriptReadPath = (path: string): string => fromGame(path.trim())

/** The path as Studio's other tools want it: from the service on. */
export const belowGame = (path: string): string => withWorkspace(path.trimStart().replace(/^game(?:\.|$)/i, ''))

/** The names from below the data model down to the instance; empty ones vanish. */
export const pathSegments = (path: string): string[] => belowGame(path.trim()).split('.').filter(Boolean)

export const isContentPath = (path: string): boolean => CONTENT_SERVICES.includes(pathSegments(path)[0] ?? '')
