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
      ) : card.thumbnailUrl ? (
        <img src={card.thumbnailUrl} alt="" draggable={false} referrerPolicy="no-referrer" />
      ) : (
        <IconBoxes size={24} />
      )}
    </span>
  )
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
