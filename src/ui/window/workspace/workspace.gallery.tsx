/*
 * Shows the title bar, the marks of a chat and the start screen in states that are slow to reach
 * in the running app, such as a lost connection or an unfinished setup. The data is fixed and the
 * callbacks do nothing, so a card depends on its props alone.
 */
import type { ReadinessStep } from '../../../shared/studio.ts'
import { StartScreen } from '../../chat/start-screen/start-screen.tsx'
import type { GalleryArea } from '../../gallery/area.ts'
import { Row } from '../../gallery/layout.tsx'
import { StatusMark } from '../sidebar/status-mark.tsx'
import { TitleBar, type TitleBarProps } from './title-bar.tsx'

const doNothing = () => {}
const PICK: ReadinessStep = { id: 'pick-studio', title: '', status: 'action-needed', detail: '' }
/**
 * The two steps differ in status, so the start screen shows one that needs action next to one that
 * could not be confirmed.
 */
const STEPS: ReadinessStep[] = [
  {
    id: 'enable-mcp',
    title: 'Turn on the MCP server',
    status: 'action-needed',
    detail: 'Open the Assistant settings in Studio.',
  },
  { id: 'enable-tools', title: 'Allow its tools', status: 'unverified', detail: 'Not all of them could be checked.' },
]

/**
 * The defaults describe a connected window with an open chat. The spread comes last and overrides
 * them, so a card names only what differs: `<Bar offline />` changes a single value.
 */
const Bar = (props: Partial<TitleBarProps>) => (
  <TitleBar
    projectName="Corner Shop"
    connection={{ status: 'connected' }}
    sidebarCollapsed={false}
    onToggleSidebar={doNothing}
    onNewChat={doNothing}
    chatTitle="Make the door open faster"
    rightRailOpen={false}
    rightRailAvailable
    onToggleRightRail={doNothing}
    rightRailTab="plan"
    rightRailTabsVisible={false}
    onRightRailTabChange={doNothing}
    offline={false}
    minimal={false}
    {...props}
  />
)

/**
 * The last title bar has a name too long to fit and shows how it is cut.
 */
export const area: GalleryArea = {
  title: 'Window',
  cards: {
    'Title bar': (
      <>
        <Bar />
        <Bar sidebarCollapsed />
        <Bar sidebarCollapsed chatTitle="" rightRailAvailable={false} connection={{ status: 'waiting' }} />
        <Bar connection={{ status: 'reconnecting' }} rightRailOpen rightRailTabsVisible />
        <Bar connection={{ status: 'waiting', readiness: { status: 'needs-setup', steps: [PICK] } }} />
        <Bar offline />
        <Bar projectName="A place with a name so long that nobody could ever read all of it in a title bar" />
      </>
    ),
    'Marks of a chat': (
      <Row>
        {(['busy', 'needs-input', 'errored', 'unread'] as const).map((status) => (
          <StatusMark key={status} id={`mark-${status}`} status={status} />
        ))}
      </Row>
    ),
    'Start screen': (
      <StartScreen
        projectName="Corner Shop"
        status="setup"
        readiness={{ status: 'needs-setup', steps: STEPS }}
        displayName="Ada"
      />
    ),
  },
}
