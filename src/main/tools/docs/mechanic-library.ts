import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { CONTENT_FOLDER } from '../../content.ts'
import { MECHANICS, type MechanicEntry } from './mechanic-catalogue.ts'

interface MechanicScript {
  name: string
  className: string
  /** The dotted path of the script's parent. */
  location: string
  source: string
}

export interface MechanicReference extends MechanicEntry {
  approach: string
  setup: string[]
  keyApis: string[]
  pitfalls: string[]
  code: MechanicScript[]
}

const SCRIPT_ITEM = /^(\w+) \((Script|LocalScript|ModuleScript) in ([\w.]+)\)$/

/**
 * Reads the mechanic with exactly this id from its folder. guide.md has one section for each field, with one line for
 * each list item; every item under "Scripts" names a .luau file beside it.
 */
export function getMechanic(id: string): MechanicReference | null {
  const entry = MECHANICS.find((mechanic) => mechanic.id === id)
  if (!entry) return null
  const read = (file: string) =>
    readFileSync(join(CONTENT_FOLDER, 'mechanics', id, file), 'utf8').replaceAll('\r\n', '\n')
  const guide = read('guide.md')
  const section = (heading: string) => guide.split(`## ${heading}\n`)[1]?.split('\n## ')[0]?.trim() ?? ''
  const items = (heading: string) =>
    section(heading)
      .split(/(?:^|\n)- /)
      .slice(1)

  return {
    ...entry,
    approach: section('Approach'),
    setup: items('Setup'),
    keyApis: items('Key APIs'),
    pitfalls: items('Pitfalls'),
    code: items('Scripts').map((item) => {
      const [, name, className, location] = item.match(SCRIPT_ITEM) ?? []
      if (!name || !className || !location) throw new Error(`The mechanic ${id} lists a script as "${item}"`)
      return { name, className, location, source: read(`${name}.luau`) }
    }),
  }
}
