import { useState } from 'react'
import { Skeleton } from '../../controls/skeleton.tsx'
import type { LogEntry } from '../log-entry.ts'
import { ImageLightbox } from './image-lightbox.tsx'
import styles from './media-card.module.css'
import { useStoredImages } from './stored-images.ts'

/** A screenshot that the agent shares with the user. */
export function UiScreenshotCard({ entry }: { entry: LogEntry }) {
  const { screenshotId = '', text } = entry
  const src = useStoredImages([screenshotId]).get(screenshotId)
  const [enlarged, setEnlarged] = useState(false)
  const alt = text || 'UI screenshot'
  return (
    <figure className={styles.card}>
      <figcaption>{text || 'UI'}</figcaption>
      {src ? (
        <button type="button" className={styles.picture} onClick={() => setEnlarged(true)}>
          <img src={src} alt={alt} />
        </button>
      ) : src === null || !screenshotId ? (
        <p className={styles.missing}>Screenshot unavailable</p>
      ) : (
        <Skeleton className={styles.loading} label="Loading screenshot" />
      )}
      {enlarged && src && <ImageLightbox src={src} alt={alt} onClose={() => setEnlarged(false)} />}
    </figure>
  )
}
