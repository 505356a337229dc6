// The Python and Luau of this folder. The build copies both folders beside the bundled code.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

export const BLENDER_ADAPTER_VERSION = 2

const CORE = ['settings', 'sandbox', 'scene', 'run', 'export', 'render', 'server']
const ADAPTER_TEXTURES = ['textures']
const ADAPTER_RIG = ['rig']
const ADAPTER_HELPERS = ['material_helpers', 'texture_helpers', 'effect_helpers']
const ADAPTER_SHAPES = ['shape_helpers', 'look', 'notes']

const read = (folder: string, file: string) => readFileSync(join(import.meta.dirname, folder, file), 'utf8')

/** The script that Blender runs. */
export function blenderAdapterSource(): string {
  const files = [...CORE, ...ADAPTER_TEXTURES, ...ADAPTER_RIG, ...ADAPTER_HELPERS, ...ADAPTER_SHAPES]
  return [...files.map((name) => read('adapter', `${name}.py`)), 'main()\n'].join('\n')
}

export const luauSource = (name: string): string => read('luau', `${name}.luau`)
