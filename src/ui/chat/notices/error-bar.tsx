import { useState } from 'react'
import { DISCORD_INVITE_URL } from '../../../shared/build-settings.ts'
import { openDiscord, useAuthState } from '../../base/account.ts'
import { IconCheck, IconChevronDown, IconDiscord, IconWarn } from '../../base/icons.tsx'
import { useFields, useStore } from '../../base/store.ts'
import { Button, IconButton } from '../../controls/button.tsx'
import { extractErrorTrace, SIGN_IN_FIRST } from '../errors.ts'
import { CodeFence } from '../lazy-transcript.ts'
import { isTurnInProgress } from '../panel/activity.ts'
import type { ChatController } from '../panel/controller.ts'
import type { ErrorNotice } from '../panel/problems.ts'
import { Bar } from './bar.tsx'
import styles from './error-bar.module.css'

interface ErrorBarProps {
  panel: ChatController
  notice: ErrorNotice
}

/** What went wrong, and what can be done about it. */
export function ErrorBar({ panel, notice }: ErrorBarProps) {
  const { friendly, resolution, raw, known, action, retryTask, tone = 'danger' } = notice
  const { connStatus, mutating } = useFields(panel, 'connStatus', 'mutating')
  const isLocked = useStore(panel, isTurnInProgress) || connStatus !== 'connected' || mutating
  const [showsTrace, setShowsTrace] = useState(false)
  const isSignedIn = useAuthState()?.status === 'signed-in'
  if (friendly === SIGN_IN_FIRST && isSignedIn) return null

  const trace = extractErrorTrace(raw)
  const canRetry = action === 'retry' && retryTask !== undefined
  const canGoOn = action === 'continue'
  // The button already says what to do, so the advice in words is left out.
  const isResolved = known && (canRetry || canGoOn)

  return (
    <Bar
      tone={tone}
      isAlert
      mark={tone === 'neutral' ? <IconCheck /> : <IconWarn />}
      title={friendly}
      detail={isResolved ? undefined : resolution}
      onClose={() => panel.showNotice()}
      actions={
        <>
          {canGoOn && (
            <Button size="small" disabled={isLocked} onClick={panel.continueRun}>
              Continue
            </Button>
          )}
          {canRetry && (
            <Button size="small" disabled={isLocked} onClick={panel.retry}>
              Retry
            </Button>
          )}
          {!known && DISCORD_INVITE_URL && (
            <IconButton size="small" label="Report on Discord" tooltipSide="top" onClick={openDiscord}>
              <IconDiscord />
            </IconButton>
          )}
          {trace && (
            <Button
              kind="ghost"
              size="small"
              className={styles.toggle}
              aria-expanded={showsTrace}
              onClick={() => setShowsTrace(!showsTrace)}
            >
              {showsTrace ? 'Hide details' : 'Details'}
              <IconChevronDown size={12} />
            </Button>
          )}
        </>
      }
    >
      {showsTrace && trace && <CodeFence lang="" body={trace} className={styles.trace} />}
    </Bar>
  )
}
