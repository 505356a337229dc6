import { useState } from 'react'
import type { AssetCard } from '../../../shared/assets.ts'
import { assetIdsAmong, probeForIds } from './asset-ids.ts'
import { AssetLightbox } from './asset-lightbox.tsx'
import { Thumbnail } from './asset-picture.tsx'
import { useAssetPreviews } from './asset-previews.ts'
import styles from './asset-row-thumbs.module.css'

/** Small pictures of the assets that a step was about. */
export function AssetRowThumbs({ ids }: { ids: readonly number[] }) {
  const wanted = assetIdsAmong(ids)
  const [zoomed, setZoomed] = useState<AssetCard>()
  const cards = useAssetPreviews(probeForIds(wanted)).filter(
    ({ assetId, assetType, thumbnailUrl }) =>
      thumbnailUrl && assetType !== 'Audio' && assetType !== 'Animation' && wanted.includes(assetId),
  )
  if (cards.length === 0) return null
  return (
    <section className={styles.row} aria-label="Assets">
      {cards.map((card) => (
        <button key={card.assetId} type="button" title={card.name} onClick={() => setZoomed(card)}>
          <Thumbnail url={card.thumbnailUrl} alt={card.name} />
        </button>
      ))}
      {zoomed && <AssetLightbox card={zoomed} onClose={() => setZoomed(undefined)} />}
    </section>
  )
}
