/** A small place for a first look: what `npm start` opens where there is no Studio. */

import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PlaceOptions } from './place.ts'

const FOLDER = join(import.meta.dirname, 'starter-place')

/** Which script a file becomes, by its ending. */
const CLASSES: [ending: string, className: string][] = [
  ['.server.luau', 'Script'],
  ['.client.luau', 'LocalScript'],
  ['.luau', 'ModuleScript'],
]

export function starterPlace(): PlaceOptions {
  const files = readdirSync(FOLDER, { recursive: true, encoding: 'utf8' }).filter((file) => /[\\/].*\.luau$/.test(file))
  return {
    name: 'Corner Shop',
    build: readFileSync(join(FOLDER, 'build.luau'), 'utf8'),
    scripts: files.map((file) => {
      const [ending, className] = CLASSES.find(([ending]) => file.endsWith(ending)) ?? ['', 'ModuleScript']
      const path = file.slice(0, -ending.length).replaceAll(/[\\/]/g, '.')
      return { path, className, source: readFileSync(join(FOLDER, file), 'utf8') }
    }),
  }
}
