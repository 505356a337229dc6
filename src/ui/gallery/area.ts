import type { ReactNode } from 'react'

/**
 * What one part of the page shows in the gallery. Each part exports its own as `area` from a file named
 * `*.gallery.tsx`, which is found by that name.
 */
export interface GalleryArea {
  title: string
  /** By name: a component in every state that it can be in. */
  cards: Record<string, ReactNode>
}
