/**
 * Every class, property, method, event and enum of Roblox, taken from its published type declarations.
 * Reading those takes half a second, so the short form is kept in the checkout's cache folder.
 */

import { mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseSync, type TSInterfaceDeclaration, type TSSignature, type TSType } from 'oxc-parser'

/**
 * A class is "Super|marks|member,member…" with the marks c (can be created) and s (is a service). A member is
 * "Name:Type" (property), "Name()" (method), "Name!" (event) or "Name?" (callback), after "-" when nobody may write
 * it, "+" when only plugins may write it and "~" when only plugins see it. An enum is "Name=Value,…", where an old name has its new one as the value.
 */
export interface RobloxApi {
  classes: Record<string, string>
  enums: Record<string, string>
}

const THIS_FILE = fileURLToPath(import.meta.url)
const CACHE = join(dirname(THIS_FILE), '../../.cache')

export function robloxApi(): RobloxApi {
  const manifest = createRequire(import.meta.url).resolve('@rbxts/types/package.json')
  const { version } = JSON.parse(readFileSync(manifest, 'utf8')) as { version: string }
  // A change of this reader makes a new table, too.
  const cached = join(CACHE, `roblox-api-${version}-${Math.round(statSync(THIS_FILE).mtimeMs)}.json`)
  try {
    return JSON.parse(readFileSync(cached, 'utf8'))
  } catch {
    const api = readDeclarations(join(dirname(manifest), 'include/generated'))
    try {
      mkdirSync(CACHE, { recursive: true })
      writeFileSync(`${cached}.${process.pid}`, JSON.stringify(api))
      renameSync(`${cached}.${process.pid}`, cached)
    } catch (cause) {
      console.warn('[studio] the Roblox API could not be cached, every start reads it anew', { cause })
    }
    return api
  }
}

function readDeclarations(folder: string): RobloxApi {
  const classes = new Map<string, { parent: string; marks: string; members: Map<string, string> }>()
  for (const [file, pluginsOnly] of [
    ['None.d.ts', false],
    ['PluginSecurity.d.ts', true],
  ] as const) {
    const text = readFileSync(join(folder, file), 'utf8')
    const declared = parseSync(file, text).program.body.filter((node) => node.type === 'TSInterfaceDeclaration')
    const listed = (name: string) => new Set(declared.find((node) => node.id.name === name)?.body.body.map(memberName))
    const services = listed('Services')
    const creatable = listed('CreatableInstances')
    for (const node of declared) {
      const name = robloxName(node.id.name)
      if (LISTS.has(name)) continue
      const known = classes.get(name) ?? { parent: parentOf(node), marks: '', members: new Map() }
      classes.set(name, known)
      if (creatable.has(name) && !known.marks.includes('c')) known.marks += 'c'
      if (services.has(name) && !known.marks.includes('s')) known.marks += 's'
      for (const signature of node.body.body) {
        const member = memberName(signature)
        if (!member || member.startsWith('_nominal_')) continue
        const short = shortMember(member, signature, text, pluginsOnly)
        if (short && !known.members.has(member)) known.members.set(member, short)
        else if (signature.type === 'TSMethodSignature' && signature.kind === 'set') {
          known.members.set(member, known.members.get(member)?.replace(/^-/, '+') ?? '')
        }
      }
    }
  }
  return {
    classes: Object.fromEntries(
      [...classes].map(([name, { parent, marks, members }]) => [
        name,
        `${parent}|${marks}|${[...members.values()].filter(Boolean).join(',')}`,
      ]),
    ),
    enums: readEnums(join(folder, 'enums.d.ts')),
  }
}

/** Interfaces that only list the others. */
const LISTS = new Set(['Services', 'CreatableInstances', 'AbstractInstances', 'Instances', 'Objects'])

function parentOf(node: TSInterfaceDeclaration): string {
  const parent = node.extends[0]?.expression
  return parent?.type === 'Identifier' ? robloxName(parent.name) : ''
}

/** The declarations avoid a name that TypeScript has for itself. */
const robloxName = (name: string) => (name === 'RBXObject' ? 'Object' : name)

function memberName(signature: TSSignature): string {
  const named = signature.type === 'TSPropertySignature' || signature.type === 'TSMethodSignature'
  return named && signature.key.type === 'Identifier' ? signature.key.name : ''
}

function shortMember(name: string, signature: TSSignature, text: string, pluginsOnly: boolean): string {
  const hidden = pluginsOnly ? '~' : ''
  if (signature.type === 'TSMethodSignature') {
    if (signature.kind === 'method') return `${hidden}${name}()`
    if (signature.kind === 'set') return ''
    return `-${name}:${shortType(signature.returnType?.typeAnnotation, text)}`
  }
  if (signature.type !== 'TSPropertySignature') return ''
  const type = signature.typeAnnotation?.typeAnnotation
  const written = type ? text.slice(type.start, type.end) : ''
  if (written === 'never') return ''
  if (written.startsWith('RBXScriptSignal') || name === 'Changed') return `${hidden}${name}!`
  if (written.includes('=>') || /^On[A-Z]/.test(name)) return `${hidden}${name}?`
  // Scripts hold source text that no game may read, only Studio's tools.
  if (written === 'ProtectedString') return `~${name}:string`
  return `${signature.readonly ? '-' : hidden}${name}:${shortType(type, text)}`
}

/** "BasePart | undefined" as "BasePart?". */
function shortType(type: TSType | undefined, text: string): string {
  if (!type) return 'unknown'
  const parts = text.slice(type.start, type.end).split(/\s*\|\s*/)
  const named = parts.filter((part) => part !== 'undefined').join('/')
  return named + (parts.includes('undefined') ? '?' : '')
}

function readEnums(file: string): Record<string, string> {
  const enums: Record<string, string[]> = {}
  let current: string[] = []
  let item = ''
  // The enums are one deep namespace whose lines all have the same form.
  for (const line of readFileSync(file, 'utf8').split('\n')) {
    const type = /^ {4}export namespace (\w+)/.exec(line)?.[1]
    if (type) {
      current = []
      enums[type] = current
    }
    item = /^ {12}Name: "(\w+)"/.exec(line)?.[1] ?? item
    const value = /^ {12}Value: (-?\d+)/.exec(line)?.[1]
    if (value) current.push(`${item}=${value}`)
    const [, oldName, newName] = /^ {8}export const (\w+): (\w+);/.exec(line) ?? []
    if (oldName !== newName) current.push(`${oldName}=${newName}`)
  }
  return Object.fromEntries(Object.entries(enums).map(([name, items]) => [name, items.join(',')]))
}
