import { Dialog } from '@base-ui/react/dialog'
import { useCloseWithPanel } from '../panel-context.ts'
import styles from './image-lightbox.module.css'

interface ImageLightboxProps {
  src: string
  alt: string
  onClose: () => void
}

/** One picture over the whole window; Escape or a press anywhere closes it. */
export function ImageLightbox({ src, alt, onClose }: ImageLightboxProps) {
  useCloseWithPanel(onClose)
  return (
    <Dialog.Root open onOpenChange={(open) => !open && onClose()}>
      <Dialog.Portal>
        <Dialog.Backdrop className={styles.backdrop} />
        <Dialog.Popup className={styles.popup} aria-label={alt}>
          <Dialog.Close className={styles.close} aria-label="Close image">
            <img src={src} alt={alt} draggable={false} />
          </Dialog.Close>
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
