/** Reads names and ids of the open place from Studio's window titles and game trees. */

import { numberOf, textOf, trimmedText } from '../../shared/outside-data.ts'
import { PLACE_KEY_PREFIX, STUDIO_KEY_PREFIX } from '../../shared/place-keys.ts'
import type { GameTreeNode } from './game-tree.ts'

const LABEL_SEPARATOR = ' › '

/** Studio titles a window "My Game (placeId: 77)"; an unpublished place has the id 0. */
const PLACE_ID_SUFFIX = /\s*\(placeId:\s*(\d+)\)\s*$/i

export const isPublished = (robloxPlaceId: string | null | undefined): robloxPlaceId is string =>
  !!robloxPlaceId && robloxPlaceId !== '0'

export const buildProjectKey = (robloxPlaceId: string | null, windowId: string | null): string | null => {
  if (isPublished(robloxPlaceId)) return PLACE_KEY_PREFIX + robloxPlaceId
  return windowId ? STUDIO_KEY_PREFIX + windowId : null
}

/**
 * The id of the place in a window that Studio has listed: "0" when it is not published, null when that is not known.
 * Earlier versions of Studio tell it only in the name, which may as well be that of a file.
 */
export function robloxPlaceIdOf({ name, placeId, persistedToCloud }: Record<string, unknown>): string | null {
  if (persistedToCloud === false) return '0'
  return numberOf(placeId)?.toString() ?? textOf(name).match(PLACE_ID_SUFFIX)?.[1] ?? null
}

export const displayPlaceName = (windowName: string): string | null =>
  windowName.replace(PLACE_ID_SUFFIX, '').trim() || windowName.trim() || null

export const experienceNameFromLabel = (label: string | null | undefined): string | null =>
  label?.split(LABEL_SEPARATOR)[0]?.trim() || null

/** Studio's own name for a new place, or one that Roblox censored. */
export const isPlaceholderPlaceName = (name: string): boolean => /^(?:place\d+|#+)$/i.test(name.trim())

export interface PlaceNames {
  experienceName: string | null
  dataModelName: string | null
  robloxPlaceId: string | null
  allowPlaceholders: boolean
}

export function formatProjectLabel(names: PlaceNames): string | null {
  const usable = [names.experienceName, names.dataModelName]
    .map(trimmedText)
    .filter((name) => name && (names.allowPlaceholders || !isPlaceholderPlaceName(name)))
  if (usable.length > 0) return [...new Set(usable)].join(LABEL_SEPARATOR)
  return isPublished(names.robloxPlaceId) ? `Place ${names.robloxPlaceId}` : null
}

export function extractPlaceName(nodes: GameTreeNode[]): string | null {
  const root = nodes.find((node) => node.className === 'DataModel')
  return trimmedText(root ? root.name : nodes[0]?.fullPath) || null
}

/** A path that exists, for a trial call of "inspect_instance". */
export const pickProbePath = (nodes: GameTreeNode[]): string =>
  nodes
    .filter((node) => node.className !== 'DataModel')
    .map((node) => trimmedText(node.fullPath))
    .find(Boolean) ?? 'Workspace'
