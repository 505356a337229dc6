import { extractRobloxPlaceIdFromStudioName, isPublished } from './place-names.ts'

/**
 * Studio gives a window a new id whenever it opens a place. A published place keeps the id under which Orvane first saw
 * it, so that its runs, cards and edits still belong to it after Studio was closed and opened again.
 */
export function createWindowIds() {
  /** By Roblox's id of the place. */
  const firstIds = new Map<string, string>()
  const ownIds = new Map<string, string>()
  const studioIds = new Map<string, string>()

  return {
    /** The window for calls that name none, where Studio itself has no active one. */
    chosen: undefined as string | undefined,

    /** Orvane's ids of these windows, which are all that are open. */
    idsOf(windows: { id: string; name: string }[]): string[] {
      const isTaken = (ownId: string) => windows.some(({ id }) => ownIds.get(id) === ownId)
      return windows.map(({ id, name }) => {
        const place = extractRobloxPlaceIdFromStudioName(name)
        const firstId = isPublished(place) ? firstIds.get(place) : undefined
        // The same place may be open in two windows.
        const ownId = ownIds.get(id) ?? (firstId && !isTaken(firstId) ? firstId : id)
        ownIds.set(id, ownId)
        studioIds.set(ownId, id)
        if (isPublished(place) && !firstId) firstIds.set(place, ownId)
        return ownId
      })
    },

    /** The id by which Studio knows the window now. */
    toStudio: (ownId: string): string => studioIds.get(ownId) ?? ownId,
  }
}

export type WindowIds = ReturnType<typeof createWindowIds>
