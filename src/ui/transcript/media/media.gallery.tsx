import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { GalleryArea } from '../../shell/gallery/area.ts'
import { Row } from '../../shell/gallery/layout.tsx'
import { row } from '../../testing/log-rows.ts'
import { MediaStrip } from './media-strip.tsx'
import { UiMotionCard } from './motion-card.tsx'
import { UiScreenshotCard } from './screenshot-card.tsx'
import { SeenImages } from './seen-images.tsx'

/** A door that stands this far open. */
const picture = (open = 0) => {
  const door = `<rect x="44" y="26" width="${14 - 10 * open}" height="40" fill="#a86f3d"/>`
  const scene = `<rect width="100" height="100" fill="#6f93b8"/><rect y="62" width="100" height="38" fill="#5c8050"/>${door}`
  return `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="540" viewBox="0 0 100 100" preserveAspectRatio="none">${scene}</svg>`,
  )}`
}

const frames = [0, 0.4, 0.8, 1].map((open) => picture(open))

// The gallery has no application behind it that keeps pictures.
window.tesselyn ??= {
  getUiScreenshotDataUrl: async (id) => (id === 'gone' ? null : id === 'slow' ? new Promise(() => {}) : picture()),
  getMotionFrameDataUrls: async (id) => (id === 'gone' ? null : frames),
} as Partial<Tesselyn> as Tesselyn

const shot = (screenshotId: string, label: string) => row('ui-screenshot', label, { screenshotId })
const clip = (motionId: string, label: string) => row('ui-motion', label, { motionId })

export const area: GalleryArea = {
  title: 'Pictures',
  cards: {
    'A screenshot': <UiScreenshotCard entry={shot('lobby', 'The lobby with its new door')} />,
    'Loading and gone': (
      <Row>
        <div style={{ width: 280 }}>
          <UiScreenshotCard entry={shot('slow', '')} />
        </div>
        <UiScreenshotCard entry={shot('gone', 'The vault')} />
        <UiMotionCard entry={clip('gone', 'The vault opens')} />
      </Row>
    ),
    'Under a reply': <MediaStrip rows={[shot('lobby', 'The lobby'), clip('door', 'The door opens')]} />,
    'What the agent saw': <SeenImages images={['a', 'b'].map((id) => ({ id, mimeType: 'image/png' }))} />,
  },
}
