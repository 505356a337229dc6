import styles from './audio-scrub.module.css'
import { seekAudio, useAudioView } from './sound-preview.ts'
import { formatClock, waveHeights } from './wave.ts'

/** How far a sound's preview has come, and where to jump to in it. Nothing while it is silent. */
export function AudioScrub({ assetId }: { assetId: number }) {
  const { status, position, length, error } = useAudioView(assetId)
  if (status === 'idle') return null
  if (status === 'error') return <p className={styles.error}>{error}</p>

  const isReady = length > 0
  const progress = isReady ? Math.min(1, position / length) : 0
  const bars = waveHeights(assetId)
  return (
    <div className={styles.scrub}>
      <div className={styles.wave} data-loading={!isReady}>
        {bars.map((height, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars of a sound never move.
          <span key={i} style={{ height: `${height}%` }} data-played={(i + 0.5) / bars.length <= progress} />
        ))}
        <input
          type="range"
          aria-label="Seek"
          min={0}
          max={isReady ? length : 1}
          step={0.05}
          value={isReady ? Math.min(position, length) : 0}
          disabled={!isReady}
          onChange={({ target }) => seekAudio(assetId, target.valueAsNumber)}
        />
      </div>
      <div className={styles.times}>
        <span>{formatClock(position)}</span>
        <span>{isReady ? formatClock(length) : '...'}</span>
      </div>
    </div>
  )
}
