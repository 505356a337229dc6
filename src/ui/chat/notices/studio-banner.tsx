import { useCallback } from 'react'
import { ADD_API_KEY } from '../../../shared/run-failures.ts'
import { IconWarn } from '../../base/icons.tsx'
import { openSettingsTab } from '../../base/settings-events.ts'
import { useFields } from '../../base/store.ts'
import { Button } from '../../controls/button.tsx'
import type { ChatController } from '../panel/controller.ts'
import { isApiKeyMissing } from '../panel/inputs.ts'
import { Bar } from './bar.tsx'
import styles from './studio-banner.module.css'

const OPEN_SETTINGS = (
  <Button size="small" onClick={() => openSettingsTab('advanced')}>
    Add key
  </Button>
)

/** What has to be done before any message can be sent. */
export function StudioBanner({ panel }: { panel: ChatController }) {
  const { readiness, signedIn, apiKeySendBlocked } = useFields(panel, 'readiness', 'signedIn', 'apiKeySendBlocked')
  const mustPickPlace = readiness?.steps.some(({ id, status }) => id === 'pick-studio' && status === 'action-needed')
  const come = useCallback(
    (alert: HTMLElement | null) => alert?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }),
    [],
  )

  if (panel.isStudioMissing() && mustPickPlace) {
    return (
      <Bar tone="warning" mark={<IconWarn />} title="Pick a Studio window" detail="Only open one place at a time." />
    )
  }
  if (!isApiKeyMissing({ signedIn, readiness })) return null
  if (apiKeySendBlocked === 0) {
    return (
      <Bar tone="warning" mark={<IconWarn />} title="API key required" detail={ADD_API_KEY} actions={OPEN_SETTINGS} />
    )
  }
  return (
    // Each refused message draws attention anew.
    <div key={apiKeySendBlocked} ref={come} className={styles.refusal}>
      <Bar
        tone="danger"
        isAlert
        mark={<IconWarn />}
        title="Add an API key before sending."
        detail={ADD_API_KEY}
        actions={OPEN_SETTINGS}
        onClose={panel.closeApiKeyAlert}
      />
    </div>
  )
}
