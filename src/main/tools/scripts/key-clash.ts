import type { StudioLink } from '../../studio/client.ts'
import { belowGame, toScriptReadPath } from '../../studio/paths.ts'
import { prefixResultPaths } from '../game-paths.ts'
import { newKeyCodes } from './key-codes.ts'
import { type GrepHit, parseGrepHits } from './script-grep.ts'

const MAX_SCRIPTS = 5

export function otherScriptsUsingKey(hits: GrepHit[], selfPath: string, key: string): string[] {
  const usesKey = new RegExp(`Enum\\.KeyCode\\.${key}\\b`)
  const paths = hits
    .filter(({ path, text }) => belowGame(path) !== belowGame(selfPath) && usesKey.test(text) && !/^\s*--/.test(text))
    .map(({ path }) => toScriptReadPath(path))
  return [...new Set(paths)].slice(0, MAX_SCRIPTS)
}

/** Warns when an edit binds a key that other scripts use already; empty when it does not, or cannot be told. */
export async function keyClashNote(
  studio: Pick<StudioLink, 'call'>,
  { targetFile, oldSource, newSource }: { targetFile: string; oldSource: string; newSource: string },
): Promise<string> {
  const clashes: string[] = []
  for (const key of newKeyCodes(oldSource, newSource)) {
    const reply = prefixResultPaths(await studio.call('script_grep', { query: `Enum.KeyCode.${key}` }))
    const others = reply.ok ? otherScriptsUsingKey(parseGrepHits(reply.text), targetFile, key) : []
    if (others.length > 0) clashes.push(`- Enum.KeyCode.${key} is also used in: ${others.join(', ')}`)
  }
  if (clashes.length === 0) return ''
  return [
    '',
    'Input clash (non-blocking): this edit binds a key that other scripts already use.',
    ...clashes,
    'If those scripts are active at the same time the key fires every handler, so a second copy of a system looks broken. Extend or replace the existing one, pick a different key, or disable the old script (and say so).',
  ].join('\n')
}
