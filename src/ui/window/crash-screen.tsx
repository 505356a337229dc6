/*
 * Catches errors thrown while React draws the tree below and puts a full screen with a reload
 * button in its place. The error first becomes state, which switches what is rendered, and is then
 * reported and logged. Nothing sets that state back, so reloading the window is the way out.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { DISCORD_INVITE_URL } from '../../shared/build-settings.ts'
import { openDiscord } from '../base/account.ts'
import { LogoMark } from '../base/brand.tsx'
import { reportRendererError } from '../base/error-reporting.ts'
import { IconDiscord } from '../base/icons.tsx'
import { Button } from '../controls/button.tsx'
import styles from './crash-screen.module.css'

interface CrashState {
  failed: boolean
  message?: string
}

/** Shows the crash screen in place of a view tree that can no longer be drawn. */
export class StackErrorBoundary extends Component<{ children: ReactNode }, CrashState> {
  override state: CrashState = { failed: false }

  /**
   * Must stay free of side effects, as React calls it during rendering. A thrown value that is no
   * Error leaves the message undefined, and the screen then omits that paragraph.
   */
  static getDerivedStateFromError(error: unknown): CrashState {
    return { failed: true, message: error instanceof Error ? error.message : undefined }
  }

  /**
   * Runs once the crash screen has been committed, so reporting belongs here.
   */
  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    reportRendererError(error, 'view-tree')
    console.error('[stack] render error', error, componentStack)
  }

  override render() {
    return this.state.failed ? <CrashScreen message={this.state.message} /> : this.props.children
  }
}

/**
 * Without an invite URL both the hint and the Discord button are left out.
 */
export const CrashScreen = ({ message }: { message?: string }) => (
  <div role="alert" className={styles.screen}>
    <LogoMark title="Orvane" />
    <h1 className={styles.title}>Orvane hit an error and stopped drawing this window.</h1>
    {message && <p className={styles.detail}>{message}</p>}
    <p className={styles.detail}>Please retry below{DISCORD_INVITE_URL && ' or report in the Discord'}</p>
    <div className={styles.actions}>
      <Button kind="primary" onClick={() => location.reload()}>
        Reload
      </Button>
      {DISCORD_INVITE_URL && (
        <Button title="Discord" aria-label="Discord" data-icon-only onClick={openDiscord}>
          <IconDiscord />
        </Button>
      )}
    </div>
  </div>
)
