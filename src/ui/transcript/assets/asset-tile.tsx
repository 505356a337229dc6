import type { ReactNode } from 'react'
import type { AssetCard } from '../../../shared/assets.ts'
import { IconOpenOutside } from '../../base/icons.tsx'
import { openInBrowser } from '../../base/open-in-browser.ts'
import { IconButton } from '../../controls/button.tsx'
import { isSound } from './asset-picture.tsx'
import styles from './asset-tile.module.css'
import { AudioScrub } from './audio-scrub.tsx'

interface AssetTileProps {
  card: AssetCard
  /** A button that holds the asset's picture. A press anywhere on the tile presses it. */
  children: ReactNode
}

/** One asset among several. */
export const AssetTile = ({ card, children }: AssetTileProps) => (
  <div className={styles.tile} title={card.name}>
    {children}
    <div className={styles.open}>
      <OpenAssetButton card={card} />
    </div>
    <p className={styles.name}>{card.name}</p>
    {isSound(card) && (
      <div className={styles.sound}>
        <AudioScrub assetId={card.assetId} />
      </div>
    )}
  </div>
)

export const OpenAssetButton = ({ card }: { card: AssetCard }) => (
  <IconButton label="Open in browser" kind="secondary" size="small" onClick={() => openInBrowser(card.browserUrl)}>
    <IconOpenOutside size={14} />
  </IconButton>
)
