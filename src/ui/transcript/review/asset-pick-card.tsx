import { type KeyboardEvent as KeyPress, useEffect, useRef, useState } from 'react'
import type { AssetCard } from '../../../shared/assets.ts'
import type { ReviewOf } from '../../../shared/reviews.ts'
import { Badge } from '../../controls/badge.tsx'
import { Button } from '../../controls/button.tsx'
import { AssetLightbox } from '../assets/asset-lightbox.tsx'
import { AssetPicture, isSound } from '../assets/asset-picture.tsx'
import { AssetTile } from '../assets/asset-tile.tsx'
import { stopAudio, toggleAudio } from '../assets/sound-preview.ts'
import styles from './asset-pick-card.module.css'
import { isPlainEnter, useCardKeys } from './card-keys.ts'
import { CountdownBar, CountdownSeconds } from './countdown.tsx'
import { createPickHold } from './pick-hold.ts'

interface AssetPickCardProps {
  review: ReviewOf<'asset-pick'>
  disabled: boolean
  /** The id of the selected candidate. */
  selected: number | undefined
  onSelect: (assetId: number) => void
  /** Takes the selected candidate. */
  onPick: () => void
  onSkip: () => void
  /** Stops the countdown while the user looks, and lets it go on. */
  onHold: (hold: boolean) => void
}

/** Lets the user choose an asset. Without a choice in time the agent takes the recommended one. */
export function AssetPickCard({ review, disabled, selected, onSelect, onPick, onSkip, onHold }: AssetPickCardProps) {
  const { candidates, recommendedAssetId, autoPickAt, delayMs } = review
  const card = useRef<HTMLElement>(null)
  const [zoomed, setZoomed] = useState<AssetCard>()
  const [held, setHeld] = useState(false)
  const [hold] = useState(() =>
    createPickHold((next) => {
      setHeld(next)
      onHold(next)
    }),
  )
  useEffect(
    () => () => {
      hold.end()
      stopAudio()
    },
    [hold],
  )

  function zoom(candidate?: AssetCard) {
    setZoomed(candidate)
    hold.zoom(candidate !== undefined)
  }

  useCardKeys(card, (event) => {
    const { key, target } = event
    // The bar of a sound has arrow keys of its own.
    if (disabled || target instanceof HTMLInputElement) return false
    if (isPlainEnter(event)) {
      onPick()
      return true
    }
    if (key !== 'ArrowRight' && key !== 'ArrowLeft') return false
    const at = candidates.findIndex(({ assetId }) => assetId === selected)
    const next = candidates[key === 'ArrowRight' ? at + 1 : at - 1]
    if (next) onSelect(next.assetId)
    return true
  })

  function press(candidate: AssetCard) {
    const isSelected = candidate.assetId === selected
    onSelect(candidate.assetId)
    if (isSound(candidate)) void toggleAudio(candidate.assetId)
    else if (isSelected) zoom(candidate)
  }

  function pressSpace(event: KeyPress, candidate: AssetCard) {
    if (event.key !== ' ') return
    event.preventDefault()
    onSelect(candidate.assetId)
    if (isSound(candidate)) void toggleAudio(candidate.assetId)
  }

  const countdown = { endsAt: autoPickAt, delayMs }
  return (
    <section
      ref={card}
      className={styles.card}
      aria-label={review.prompt.trim() || 'Choose an asset'}
      tabIndex={-1}
      data-shrinks
      onPointerMove={({ clientX, clientY }) => hold.move(clientX, clientY)}
      onPointerLeave={hold.leave}
    >
      <header className={styles.head}>
        <h3>Which one should I use?</h3>
        <div className={styles.buttons}>
          <CountdownSeconds {...countdown} />
          <Button kind="ghost" disabled={disabled} onClick={onSkip}>
            Use recommended
          </Button>
          <Button kind="primary" disabled={disabled} onClick={onPick}>
            Use selected
          </Button>
        </div>
      </header>
      <div className={styles.candidates} role="radiogroup" aria-label="Candidates">
        {candidates.map((candidate) => (
          <AssetTile key={candidate.assetId} card={candidate}>
            {/* biome-ignore lint/a11y/useSemanticElements: a picture that is pressed. */}
            <div
              className={styles.candidate}
              role="radio"
              aria-checked={candidate.assetId === selected}
              aria-label={candidate.name}
              tabIndex={0}
              onClick={() => press(candidate)}
              onKeyDown={(event) => pressSpace(event, candidate)}
            >
              <AssetPicture card={candidate} />
              {candidate.assetId === recommendedAssetId && <Badge tone="accent">Recommended</Badge>}
            </div>
          </AssetTile>
        ))}
      </div>
      <CountdownBar held={held} {...countdown} />
      {zoomed && <AssetLightbox card={zoomed} onClose={() => zoom()} />}
    </section>
  )
}
