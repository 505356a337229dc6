import { useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { realCard } from '../../demo/samples.ts'
import type { GalleryArea } from '../../gallery/area.ts'
import { Row } from '../../gallery/layout.tsx'
import { AssetIdPreview } from './asset-id-preview.tsx'
import { AssetLightbox } from './asset-lightbox.tsx'
import { AssetRowThumbs } from './asset-row-thumbs.tsx'

function Large({ assetId }: { assetId: number }) {
  const [isOpen, setIsOpen] = useState(false)
  const card = { ...realCard(assetId), priceText: '25 Robux' }
  return (
    <>
      <Button onClick={() => setIsOpen(true)}>{card.name}</Button>
      {isOpen && <AssetLightbox card={card} onClose={() => setIsOpen(false)} />}
    </>
  )
}

export const area: GalleryArea = {
  title: 'Assets',
  cards: {
    'Assets of a step': <AssetRowThumbs ids={[8640678553, 6880366374, 17816099816]} />,
    'Assets that a reply names': (
      <AssetIdPreview text="`8640678553`, `6880366374`, `138533090376585` and `17816099816`" />
    ),
    'An asset large': (
      <Row>
        <Large assetId={6880366374} />
        <Large assetId={138533090376585} />
      </Row>
    ),
  },
}
