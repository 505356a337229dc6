import laser from '../../demo/pictures/laser.webp'
import rifle from '../../demo/pictures/rifle.webp'
import type { GalleryArea } from '../../gallery/area.ts'
import { Row } from '../../gallery/layout.tsx'
import { row } from '../../testing/log-rows-fixture.ts'
import { PanelMediaActiveContext } from '../panel-context.ts'
import { MediaStrip } from './media-strip.tsx'
import { MotionClip, UiMotionCard } from './motion-card.tsx'
import { UiScreenshotCard } from './screenshot-card.tsx'
import { SeenImages } from './seen-images.tsx'

const shot = (screenshotId: string, label: string) => row('ui-screenshot', label, { screenshotId })
const gone = row('ui-motion', 'The vault opens', { motionId: 'gone' })

export const area: GalleryArea = {
  title: 'Pictures',
  cards: {
    'A screenshot': <UiScreenshotCard entry={shot('mock-seen-1', 'The lobby at night')} />,
    Loading: (
      <PanelMediaActiveContext value={false}>
        <Row>
          <div style={{ width: 280 }}>
            <UiScreenshotCard entry={shot('mock-seen-1', '')} />
          </div>
          <UiMotionCard entry={gone} />
        </Row>
      </PanelMediaActiveContext>
    ),
    Gone: (
      <Row>
        <UiScreenshotCard entry={shot('gone', 'The vault')} />
        <UiMotionCard entry={gone} />
      </Row>
    ),
    'A moving picture': <MotionClip frames={[laser, rifle]} text="The shop turns" />,
    'Under a reply': <MediaStrip rows={[shot('mock-seen-1', 'The lobby'), shot('mock-seen-2', 'The lobby again')]} />,
    'What the agent saw': <SeenImages images={['mock-seen-1', 'mock-seen-2'].map((id) => ({ id, mimeType: '' }))} />,
  },
}
