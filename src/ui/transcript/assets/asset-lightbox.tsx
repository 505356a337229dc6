import { Dialog } from '@base-ui/react/dialog'
import type { AssetCard } from '../../../shared/assets.ts'
import { IconClose, IconVerified } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import dialog from '../../controls/dialog.module.css'
import { useCloseWithPanel } from '../panel-context.ts'
import styles from './asset-lightbox.module.css'
import { AssetPicture } from './asset-picture.tsx'
import { OpenAssetButton } from './asset-tile.tsx'

interface AssetLightboxProps {
  card: AssetCard
  onClose: () => void
}

/** One asset large, with all that is known of it. */
export function AssetLightbox({ card, onClose }: AssetLightboxProps) {
  useCloseWithPanel(onClose)
  return (
    <Dialog.Root open onOpenChange={(open) => !open && onClose()}>
      <Dialog.Portal>
        <Dialog.Backdrop className={dialog.backdrop} />
        <Dialog.Viewport className={dialog.viewport}>
          <Dialog.Popup className={`${dialog.popup} ${styles.popup}`} aria-label={card.name}>
            <AssetPicture card={card} />
            <div className={styles.buttons}>
              {/* First, so that the focus starts there. */}
              <Dialog.Close render={<Button size="small" aria-label="Close" data-icon-only />}>
                <IconClose size={14} />
              </Dialog.Close>
              <OpenAssetButton card={card} />
            </div>
            <div className={styles.words}>
              <h2 className={dialog.title}>{card.name}</h2>
              <p className={styles.creator}>
                {card.creator}
                {card.verified && (
                  <IconVerified size={14} role="img" aria-label="Verified creator" aria-hidden={false} />
                )}
                {card.priceText !== 'Free' && <span> · {card.priceText}</span>}
              </p>
              <p className={styles.id}>{card.assetId}</p>
            </div>
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
