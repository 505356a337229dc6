import { useEffect, useState } from 'react'
import type { AssetCard } from '../../../shared/assets.ts'
import styles from './asset-id-preview.module.css'
import { mayNameAssetIds } from './asset-ids.ts'
import { AssetLightbox } from './asset-lightbox.tsx'
import { AssetPicture, isSound } from './asset-picture.tsx'
import { useAssetPreviews } from './asset-previews.ts'
import { AssetTile } from './asset-tile.tsx'
import { stopAudio, toggleAudio } from './sound-preview.ts'

/** The assets that a reply names, to look at and to listen to. */
export function AssetIdPreview({ text }: { text: string }) {
  const cards = useAssetPreviews(mayNameAssetIds(text) ? text : '')
  const [zoomed, setZoomed] = useState<AssetCard>()
  useEffect(() => stopAudio, [])
  if (cards.length === 0) return null
  return (
    <section className={styles.strip} aria-label="Assets mentioned">
      {cards.map((card) => (
        <AssetTile key={card.assetId} card={card}>
          <button
            type="button"
            aria-label={isSound(card) ? `Play or stop ${card.name}` : `View ${card.name}`}
            onClick={() => (isSound(card) ? void toggleAudio(card.assetId) : setZoomed(card))}
          >
            <AssetPicture card={card} />
          </button>
        </AssetTile>
      ))}
      {zoomed && <AssetLightbox card={zoomed} onClose={() => setZoomed(undefined)} />}
    </section>
  )
}
