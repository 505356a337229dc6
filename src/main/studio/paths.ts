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

/** The path as Studio's script tools want it: from the data model on. */
export function toScriptReadPath(path: string): string {
  const trimmed = path.trim()
  return /^game\./i.test(trimmed) ? trimmed : `game.${trimmed}`
}

/** The path as Studio's other tools want it: from the service on. */
export const belowGame = (path: string): string => path.replace(/^game(?:\.|$)/i, '')

/** The names from below the data model down to the instance; empty ones vanish. */
export const pathSegments = (path: string): string[] => belowGame(path.trim()).split('.').filter(Boolean)

export const isContentPath = (path: string): boolean => CONTENT_SERVICES.includes(pathSegments(path)[0] ?? '')
