/*
 * Draws the bar at the top of the window: sidebar and new-chat controls on the left, the state of
 * Studio in the middle, the right panel's tabs and toggle at the end. It holds no state of its
 * own. The props go through titleBarWords, which settles the texts, and presses on the controls go
 * back to the parent through callbacks.
 */
import { Tabs } from '@base-ui/react/tabs'
import type { MouseEvent } from 'react'
import type { Readiness } from '../../../shared/studio.ts'
import { Logo } from '../../base/brand.tsx'
import { tesselyn } from '../../base/bridges.ts'
import { IconPanelRight, IconPlan, IconSidebar, IconSquarePen, IconSubagents } from '../../base/icons.tsx'
import { shortcutHint } from '../../base/keybindings.ts'
import type { RailTab } from '../../base/rail-tab.ts'
import type { ConnectionStatus } from '../../base/studio-connection.ts'
import { IconButton } from '../../controls/button.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import { REPEAT_DELAY_MS, Tooltip } from '../../controls/tooltip.tsx'
import styles from './title-bar.module.css'
import { titleBarWords } from './title-bar-words.ts'

export interface TitleBarProps {
  /** The place that is open in Studio. */
  projectName: string
  /**
   * Without readiness there is no step to pick a window, and the label follows from the network,
   * the status and the place name.
   */
  connection: { status: ConnectionStatus; readiness?: Readiness }
  sidebarCollapsed: boolean
  onToggleSidebar: () => void
  onNewChat: () => void
  /**
   * An empty string means there is no title. With the sidebar collapsed, the logo then stands
   * where the new-chat button would be.
   */
  chatTitle: string
  /** The panel with the chat's plans and subagents. */
  rightRailOpen: boolean
  /**
   * Governs the toggle button only. The tabs follow rightRailTabsVisible, so a caller has to keep
   * the two in step.
   */
  rightRailAvailable: boolean
  onToggleRightRail: () => void
  rightRailTab: RailTab
  rightRailTabsVisible: boolean
  /**
   * The tabs are controlled, so a press changes the selected tab only once the parent passes a new
   * rightRailTab.
   */
  onRightRailTabChange: (tab: RailTab) => void
  offline: boolean
  /** Shows no controls, only a strip to move the window by, as during the setup. */
  minimal: boolean
}

const zoomWindow = ({ target }: MouseEvent) => {
  // The target of a click on a button can be the icon inside it, so the search goes up through the
  // ancestors. Two quick presses on a control thus do not count as a double click on the bar.
  const isControl = target instanceof Element && target.closest('button, a, input')
  if (!isControl && tesselyn().platform === 'darwin') tesselyn().titleBarDoubleClick()
}

/** A press on the title bar changes the window, not where the user writes. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

/** The window's own title bar, with the state of Studio and the buttons for the columns beside the chat. */
export function TitleBar(props: TitleBarProps) {
  const { sidebarCollapsed, chatTitle, rightRailOpen } = props
  const { showsChatTitle, centre } = titleBarWords(props)
  // The minimal bar has neither mouse handler, so a double click on it asks for nothing.
  if (props.minimal) return <header className={styles.bar} />
  // Preventing the default of mousedown holds the focus where it is, while the buttons still get
  // their clicks. The title needs sidebarCollapsed as well as showsChatTitle, which can be true
  // with the sidebar open. With 'Door', a collapsed sidebar, an open panel and a reconnecting
  // Studio, the new-chat button stays and the title makes room for the message.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the system's own gesture on a window's title, which the keyboard has elsewhere
    <header className={styles.bar} onMouseDown={keepFocus} onDoubleClick={zoomWindow}>
      <div className={styles.left}>
        <IconButton label={sidebarCollapsed ? 'Show sidebar' : 'Hide sidebar'} onClick={props.onToggleSidebar}>
          <IconSidebar />
        </IconButton>
        {sidebarCollapsed && !chatTitle && <Logo className={styles.logo} markClassName={styles.mark} />}
        {sidebarCollapsed && chatTitle && (
          <IconButton label="New chat" shortcut={shortcutHint('⌘N')} onClick={props.onNewChat}>
            <IconSquarePen />
          </IconButton>
        )}
        {sidebarCollapsed && showsChatTitle && (
          <Tooltip label={chatTitle} delayDuration={REPEAT_DELAY_MS}>
            <span className={styles.title}>{chatTitle}</span>
          </Tooltip>
        )}
      </div>
      {centre && (
        <div className={styles.centre} data-tone={centre.tone}>
          {centre.spins && <Spinner size={12} />}
          <Tooltip label={centre.label} delayDuration={REPEAT_DELAY_MS}>
            <span className={styles.place} role="status">
              {centre.label}
            </span>
          </Tooltip>
        </div>
      )}
      <div className={styles.right}>
        {props.rightRailTabsVisible && (
          <Tabs.Root value={props.rightRailTab} onValueChange={props.onRightRailTabChange}>
            <Tabs.List className={styles.tabs} aria-label="Right panel">
              <Tabs.Tab value="plan" className={styles.tab}>
                <IconPlan size={14} />
                Plan
              </Tabs.Tab>
              <Tabs.Tab value="subagents" className={styles.tab}>
                <IconSubagents size={14} />
                Subagents
              </Tabs.Tab>
            </Tabs.List>
          </Tabs.Root>
        )}
        {props.rightRailAvailable && (
          <IconButton
            label={rightRailOpen ? 'Hide panel' : 'Plan & subagents'}
            spokenLabel={rightRailOpen ? 'Hide panel' : 'Show plan & subagents'}
            aria-pressed={rightRailOpen}
            onClick={props.onToggleRightRail}
          >
            <IconPanelRight />
          </IconButton>
        )}
      </div>
    </header>
  )
}
