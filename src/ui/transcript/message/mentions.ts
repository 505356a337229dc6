export const SCRIPT_CLASSES = ['Script', 'LocalScript', 'ModuleScript'] as const
export type ScriptClass = (typeof SCRIPT_CLASSES)[number]

/** What inline code names in the place or in the Creator Store. */
export type MessageMention =
  | { kind: 'asset'; label: string; assetId: string }
  | { kind: 'script'; label: string; path: string; scriptClass: ScriptClass }
  | { kind: 'instance'; label: string; path: string }

/** The class of a script, told or guessed from where it lies. */
export function inferScriptClass(path: string, explicit = ''): ScriptClass {
  const told = SCRIPT_CLASSES.find((scriptClass) => scriptClass === explicit.trim())
  if (told) return told
  if (/starterplayer|startergui|startercharacter|playergui/i.test(path)) return 'LocalScript'
  return /replicatedstorage|shared/i.test(path) ? 'ModuleScript' : 'Script'
}

const SERVICES = [
  'Workspace',
  'ServerScriptService',
  'ServerStorage',
  'ReplicatedStorage',
  'ReplicatedFirst',
  'StarterGui',
  'StarterPack',
  'StarterPlayer',
  'StarterPlayerScripts',
  'StarterCharacterScripts',
  'Lighting',
  'SoundService',
  'Players',
  'Teams',
  'TextChatService',
]

const LENGTH_MAX = 120
const NOT_A_NAME = /\s{2}|[(){};=,]/
/** `Workspace.Gravity/2` and `Workspace.Gravity - 10` are sums, not paths. */
const ARITHMETIC = /\/\d+(?:[./]|$)| [/-]|[/-] /
const ASSET_RE = /^(?:(?:rbxassetid:\/\/|rbxasset:\/\/)?(\d{6,})|rbxassetid:\/\/(\d+))$/
const SCRIPT_FILE_RE = /^([\w-]+?)(?:\.(server|client))?\.luau?$/
const PATH_RE = new RegExp(`^(?:game\\.)?((?:${SERVICES.join('|')})(?:[./][\\w -]+)*)$`)
const SCRIPT_HOME = /^(?:ServerScriptService|(?:StarterPlayer\.)?Starter(?:Player|Character)Scripts)[./]/
const SCRIPTY_NAME_RE = /(?:Script|Service|Controller|Handler|Manager|Module|Client|Server)$/

export function classifyMention(raw: string): MessageMention | undefined {
  const text = raw.trim()
  if (!text || text.length > LENGTH_MAX || NOT_A_NAME.test(text)) return undefined

  const asset = ASSET_RE.exec(text)
  const assetId = asset?.[1] ?? asset?.[2]
  // A bare number is an asset only when it is as long as their ids are today.
  if (assetId && (text.startsWith('rbxasset') || text.length >= 8)) return { kind: 'asset', label: assetId, assetId }

  const [, fileName, side] = SCRIPT_FILE_RE.exec(text) ?? []
  if (fileName) {
    const scriptClass = side ? (side === 'client' ? 'LocalScript' : 'Script') : inferScriptClass(fileName)
    return { kind: 'script', label: text, path: fileName, scriptClass }
  }

  const path = text.includes('.') && !ARITHMETIC.test(text) ? PATH_RE.exec(text)?.[1] : undefined
  if (!path) return undefined
  const label = path.split(/[./]/).at(-1) ?? path
  const isService = ['Workspace', 'Lighting', 'Players'].includes(label)
  const isScript = !isService && (SCRIPT_HOME.test(path) || SCRIPTY_NAME_RE.test(label))
  return isScript
    ? { kind: 'script', label, path, scriptClass: inferScriptClass(path) }
    : { kind: 'instance', label, path }
}
