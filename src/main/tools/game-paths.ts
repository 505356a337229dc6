import { fromGame } from '../studio/paths.ts'
import type { StudioResult } from '../studio/result.ts'

/** A line's first "Path:" is Studio's; a later one may be text of the script that the line quotes. */
const LISTED_PATH = /^(.*?\bPath:) *([^|\n]+?)(?= ?\||$)/gm
const JSON_PATH = /"fullPath"\s*:\s*"((?:[^"\\]|\\.)*)"/g

/** Studio leaves "game." out of its paths, but its script tools ask for it: the model should be able to copy them. */
export function prefixResultPaths(result: StudioResult): StudioResult {
  if (!result.ok) return result
  const text = result.text
    .replace(LISTED_PATH, (_, label, path) => `${label} ${fromGame(path)}`)
    .replace(JSON_PATH, (_, path) => `"fullPath": "${fromGame(path)}"`)
  return { ...result, text }
}
