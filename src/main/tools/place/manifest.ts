import { type Outcome, refuse } from '../../../shared/outcome.ts'
import type { StudioLink } from '../../studio/client.ts'
import { wholePlaceModel } from '../../studio/data-model.ts'
import { type GameTreeNode, gameTreeNodes, isTruncated } from '../../studio/game-tree.ts'
import { CONTENT_SERVICES, fromGame, isContentPath } from '../../studio/paths.ts'
import type { ProjectManifest } from '../../studio/project-manifest.ts'

const SCRIPT_HEAD_LIMIT = 1000
const MANIFEST_MAX_BYTES = 90_000

/** What stands under Players was copied there for one game. */
const isSaved = (path: string) => isContentPath(path) && !/^Players(?:\.|$)/.test(path)

/** The place's services and all its scripts. */
export async function collectManifest(
  studio: Pick<StudioLink, 'call' | 'getStudioState'>,
): Promise<Outcome<{ manifest: ProjectManifest }>> {
  const { state } = await studio.getStudioState()
  const datamodelType = wholePlaceModel(state)
  const search = (input: Record<string, unknown>) =>
    studio.call('search_game_tree', { ...input, datamodel_type: datamodelType })

  // A place that could not be read must not look like an empty one.
  const services = await search({ max_depth: 1 })
  if (!services.ok) return refuse(services.error)
  const top = gameTreeNodes(services) ?? []
  const inventory = await search({ instance_type: 'LuaSourceContainer', max_depth: 10, head_limit: SCRIPT_HEAD_LIMIT })
  if (!inventory.ok) return refuse(inventory.error)
  const starterPlayer = gameTreeNodes(await search({ path: 'StarterPlayer', max_depth: 1 })) ?? []

  const scripts = (gameTreeNodes(inventory) ?? []).flatMap(({ fullPath = '', className = '' }) =>
    isSaved(fullPath) ? { path: fromGame(fullPath), className } : [],
  )
  const sharedPaths = sharedPathWarnings(scripts)
  const truncated = isTruncated(inventory)
  const manifest: ProjectManifest = {
    place: top.find(({ className }) => className === 'DataModel')?.name ?? top[0]?.fullPath ?? null,
    studioMode: state?.mode ?? 'unknown',
    availableDataModels: state?.availableDataModels ?? [],
    datamodelType,
    containers: top.flatMap(({ fullPath = '', className = '', unexploredChildCount = 0, childSummary }) =>
      CONTENT_SERVICES.includes(fullPath) && isSaved(fullPath) && unexploredChildCount > 0
        ? { path: fullPath, className, children: summaryText(childSummary) || `${unexploredChildCount} children` }
        : [],
    ),
    scripts,
    truncated,
    notes: [
      ...(truncated ? ['script inventory truncated at the head_limit; narrow with game_tree if needed'] : []),
      ...sharedPaths,
    ],
    warnings: [
      ...starterPlayerWarnings(starterPlayer.filter(({ parentName }) => parentName === 'StarterPlayer')),
      ...sharedPaths,
    ],
  }
  return { ok: true, manifest }
}

const summaryText = (summary: unknown): string =>
  typeof summary === 'string' ? summary : summary ? JSON.stringify(summary) : ''

const MAX_SHARED_PATHS = 5

/** Of scripts with the same path, Studio's tools reach only one. */
function sharedPathWarnings(scripts: { path: string }[]): string[] {
  const counts = new Map<string, number>()
  for (const { path } of scripts) counts.set(path, (counts.get(path) ?? 0) + 1)
  const shared = [...counts].filter(([, count]) => count > 1)
  if (shared.length === 0) return []
  const named = shared.slice(0, MAX_SHARED_PATHS).map(([path, count]) => `${path} (${count} scripts)`)
  const more = shared.length > named.length ? ` and ${shared.length - named.length} more paths` : ''
  return [
    `Several scripts share a path, and script tools reach only the first of them: ${named.join(', ')}${more}. Rename them before you edit one.`,
  ]
}

/** Scripts in a folder that only has the name of a script container never run. */
export const starterPlayerWarnings = (children: GameTreeNode[]): string[] =>
  ['StarterPlayerScripts', 'StarterCharacterScripts'].flatMap((container) => {
    const impostor = children.find(({ name, className }) => name === container && className !== container)
    if (!impostor) return []
    const real = children.find(({ className }) => className === container)
    const found = `game.StarterPlayer.${container} is a ${impostor.className || 'different class'},`
    return real
      ? `${found} not the real ${container} container, so scripts placed in it never run. The real one is named "${real.name}" (game.StarterPlayer.${real.name}): put those scripts there.`
      : `${found} not a ${container} container, so scripts placed in it never run.`
  })

/** The manifest for the model, with as many of the scripts as fit. */
export function manifestText({ truncated: _, warnings: __, scripts, notes, ...rest }: ProjectManifest): string {
  const render = (kept: number) =>
    JSON.stringify({
      ...rest,
      scripts: { count: scripts.length, items: scripts.slice(0, kept) },
      notes:
        kept < scripts.length
          ? [...notes, `script list trimmed to ${kept}/${scripts.length} to stay under the ~100 KB return cap`]
          : notes,
    })
  let kept = scripts.length
  let text = render(kept)
  while (text.length > MANIFEST_MAX_BYTES && kept > 0) {
    kept = Math.max(0, Math.min(kept - 1, Math.floor((kept * MANIFEST_MAX_BYTES) / text.length) - 1))
    text = render(kept)
  }
  return text
}
