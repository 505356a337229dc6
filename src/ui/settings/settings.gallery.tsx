/*
 * Puts the settings on show in the gallery, drawn from fixed samples. Each entry of `pages`
 * becomes a card under its key, while the settings overlay and the memory dialog cover the page
 * and so wait behind openers. Most callbacks do nothing, so these cards show a state and do not
 * react. The appearance choice is the exception: it comes from a gallery hook.
 */
import type { UsageSummary } from '../../shared/usage.ts'
import { SettingsSection, SwitchRow } from '../controls/rows.tsx'
import { BLENDER_STATES, usageSummary } from '../demo/samples.ts'
import type { GalleryArea } from '../gallery/area.ts'
import { Page, Row } from '../gallery/layout.tsx'
import { useAppearanceChoice } from '../gallery/look.ts'
import { Opener } from '../gallery/opener.tsx'
import { AdvancedTab } from './advanced-tab.tsx'
import { AgentTab } from './agent-tab.tsx'
import { AppearanceTab } from './appearance-tab.tsx'
import { BlenderInstallCard } from './blender-section.tsx'
import { ExternalMcpCard } from './external-mcp-section.tsx'
import { MemoryDialog } from './memory/memory-dialog.tsx'
import { SettingsOverlay } from './settings-overlay.tsx'
import { UsageReport } from './usage/usage-tab.tsx'

const doNothing = () => {}
const ONBOARDING = { onShowGettingStarted: doNothing, onStartChatOnboarding: doNothing }
/**
 * Kept outside the component so that the overlay gets the same request object on every render. A
 * literal in the JSX would be a new one each time.
 */
const FIRST_TAB = {}

const MONTH = usageSummary()
/**
 * Fields that are not named here keep the figures of the month. Empty `tools` and `models` leave
 * out both lists of the report, and zero playtests leave out that tile.
 */
const ONE_DAY: UsageSummary = {
  ...MONTH,
  ...{ linesAdded: 48, runs: 5, scriptEdits: 3, chats: 1, playtests: 0, activeMs: 400_000, tools: [], models: [] },
  daily: MONTH.daily.slice(-1),
}
const OUTSIDE = {
  mode: 'orvane' as const,
  clients: [{ id: 'codex' as const, detected: true, orvane: true, nativeCount: 0 }],
  serving: true,
  connections: 2,
  headless: false,
}

/**
 * `pages` is built while the module loads, where no hook can run, so the hook needs a component
 * around it.
 */
const Appearances = () => <AppearanceTab {...useAppearanceChoice()} />

const Overlay = ({ onClose }: { onClose: () => void }) => (
  <SettingsOverlay open onOpenChange={onClose} request={FIRST_TAB} appearance={useAppearanceChoice()} {...ONBOARDING} />
)

/**
 * The check for "unsupported" keeps that state away from the install card, and a `false` in the
 * list renders nothing. "No usage" sets runs and script edits to zero on top of the day's zero
 * playtests: `UsageReport` shows its empty state only when all three add up to zero.
 */
const pages = {
  'Agent tab': <AgentTab unpackaged={false} />,
  'Outside agents': <ExternalMcpCard status={OUTSIDE} isBusy={false} onChoose={doNothing} />,
  '3D modeling': [BLENDER_STATES.removed, BLENDER_STATES.downloading, BLENDER_STATES.cancelled].map(
    (install) =>
      install.state !== 'unsupported' && <BlenderInstallCard key={JSON.stringify(install)} install={install} />,
  ),
  'Usage of a month': <UsageReport summary={MONTH} range="30d" />,
  'Usage of one day': <UsageReport summary={ONE_DAY} range="today" />,
  'No usage': <UsageReport summary={{ ...ONE_DAY, runs: 0, scriptEdits: 0 }} range="all" />,
  'Appearance tab': <Appearances />,
  'Advanced tab': <AdvancedTab info={{ isPackaged: false, appVersion: '1.4.0' }} focusesKey={false} {...ONBOARDING} />,
  'Switch rows': (
    <SettingsSection title="Switches">
      <SwitchRow label="On" checked onChange={doNothing} />
      <SwitchRow label="Off" checked={false} onChange={doNothing} />
      <SwitchRow label="Locked" checked locked onChange={doNothing} />
    </SettingsSection>
  ),
}

export const area: GalleryArea = {
  title: 'Settings',
  cards: {
    'Settings and memory': (
      <Row>
        <Opener label="Open the settings">{(close) => <Overlay onClose={close} />}</Opener>
        <Opener label="Open the memory">
          {(close) => <MemoryDialog open onOpenChange={close} projectId="shop" projectName="Corner Shop" />}
        </Opener>
      </Row>
    ),
    ...Object.fromEntries(Object.entries(pages).map(([name, page]) => [name, <Page key={name}>{page}</Page>])),
  },
}
