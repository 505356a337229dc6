import { useState } from 'react'
import type { AssetCard } from '../../../shared/assets.ts'
import { IconAnimation, IconBoxes, IconMusic, IconStop } from '../../base/icons.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import styles from './asset-picture.module.css'
import { useAudioView } from './sound-preview.ts'

export const isSound = ({ assetType }: AssetCard) => assetType === 'Audio'

/** What there is to see of an asset; sounds and animations have signs instead. */
export function AssetPicture({ card }: { card: AssetCard }) {
  if (isSound(card)) return <AudioGlyph assetId={card.assetId} />
  return (
    <span className={styles.picture}>
      {card.assetType === 'Animation' ? (
        <IconAnimation size={34} role="img" aria-label="Animation" aria-hidden={false} />
      ) : (
        <Thumbnail url={card.thumbnailUrl} />
      )}
    </span>
  )
}

/** An icon stands in for a picture that is missing or does not load, as when the computer is offline. */
export function Thumbnail({ url, alt = '' }: { url?: string; alt?: string }) {
  const [failedUrl, setFailedUrl] = useState<string>()
  if (!url || url === failedUrl) return <IconBoxes size={24} />
  return <img src={url} alt={alt} draggable={false} referrerPolicy="no-referrer" onError={() => setFailedUrl(url)} />
}

function AudioGlyph({ assetId }: { assetId: number }) {
  const { status } = useAudioView(assetId)
  return (
    <span className={styles.picture}>
      <span className={styles.disc} data-playing={status === 'playing'}>
        {status === 'loading' ? <Spinner size={18} /> : status === 'playing' ? <IconStop size={14} /> : <IconMusic />}
      </span>
    </span>
  )
}
