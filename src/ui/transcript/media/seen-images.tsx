import { useState } from 'react'
import type { SeenImage } from '../../../shared/agent-events.ts'
import { ImageLightbox } from './image-lightbox.tsx'
import styles from './seen-images.module.css'
import { useStoredImages } from './stored-images.ts'

const ALT = 'What the agent saw'

/** The pictures that a tool looked at, small; those that are gone are left out. */
export function SeenImages({ images = [] }: { images?: SeenImage[] }) {
  const stored = useStoredImages(images.map(({ id }) => id))
  const [enlarged, setEnlarged] = useState<string>()
  const shown = [...stored].filter((image): image is [string, string] => image[1] !== null)
  const src = enlarged && stored.get(enlarged)
  if (shown.length === 0) return null
  return (
    <div className={styles.strip}>
      {shown.map(([id, url]) => (
        <button key={id} type="button" onClick={() => setEnlarged(id)}>
          <img src={url} alt={ALT} />
        </button>
      ))}
      {src && <ImageLightbox src={src} alt={ALT} onClose={() => setEnlarged(undefined)} />}
    </div>
  )
}
