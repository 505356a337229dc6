import { LEGAL_SITE_URL } from '../../shared/build-settings.ts'
import { stackBridge } from '../base/bridges.ts'
import { IconHelp } from '../base/icons.tsx'
import { openInBrowser } from '../base/open-in-browser.ts'
import { readAllowSendWithoutStudio, usePref, writeAllowSendWithoutStudio } from '../base/prefs.ts'
import type { BuildInfo } from '../base/stack-info.ts'
import { Button } from '../controls/button.tsx'
import { SettingsRow, SettingsSection, SwitchRow } from '../controls/rows.tsx'
import { InlineApiKeyForm } from './api-key-form.tsx'
import styles from './sections.module.css'
import { ShortcutsSection } from './shortcuts-section.tsx'
import { useStoredSwitch } from './use-stored-switch.ts'

export interface OnboardingActions {
  onShowGettingStarted: () => void
  onStartChatOnboarding: () => void
}

interface AdvancedTabProps extends OnboardingActions {
  info?: BuildInfo
  /** The user was sent here to enter a key. */
  focusesKey: boolean
}

export function AdvancedTab({ info, focusesKey, ...onboarding }: AdvancedTabProps) {
  const unpackaged = info?.isPackaged === false
  return (
    <>
      {info?.appVersion && <AppVersionSection version={info.appVersion} />}
      <ShortcutsSection />
      <TelemetryToggle />
      {(unpackaged || info?.mode === 'local') && (
        <SettingsSection title="API key">
          <InlineApiKeyForm autoFocus={focusesKey} />
        </SettingsSection>
      )}
      {unpackaged && <DevelopmentSection {...onboarding} />}
      {LEGAL_SITE_URL && <SettingsLegalLinks />}
    </>
  )
}

const AppVersionSection = ({ version }: { version: string }) => (
  <SettingsSection title="About">
    <SettingsRow label="Version">
      <span className={styles.selectable}>{version}</span>
    </SettingsRow>
  </SettingsSection>
)

const readTelemetry = () =>
  stackBridge()
    ?.getConsent()
    .then(({ operationalTelemetry }) => operationalTelemetry)

const writeTelemetry = (operationalTelemetry: boolean) =>
  stackBridge()
    ?.setConsent({ operationalTelemetry })
    .then((consent) => consent.operationalTelemetry)

/** Not drawn while the user's choice is unknown. */
function TelemetryToggle() {
  const [isOn, change] = useStoredSwitch(readTelemetry, writeTelemetry)
  if (isOn === undefined) return null
  return (
    <SettingsSection>
      <SwitchRow label="Help improve Orvane" checked={isOn} onChange={change} />
    </SettingsSection>
  )
}

const DevelopmentSection = ({ onShowGettingStarted, onStartChatOnboarding }: OnboardingActions) => (
  <SettingsSection title="Development">
    <SwitchRow
      label="Allow send without Studio"
      checked={usePref('allowSendWithoutStudio', readAllowSendWithoutStudio)}
      onChange={writeAllowSendWithoutStudio}
    />
    <SettingsRow label="Onboarding">
      <Button icon={<IconHelp size={14} />} onClick={onShowGettingStarted}>
        Show onboarding again
      </Button>
    </SettingsRow>
    <SettingsRow label="Chat onboarding">
      <Button icon={<IconHelp size={14} />} onClick={onStartChatOnboarding}>
        Start chat onboarding
      </Button>
    </SettingsRow>
  </SettingsSection>
)

const openLegal = (path: string) => openInBrowser(new URL(path, LEGAL_SITE_URL).href)

const SettingsLegalLinks = () => (
  <div className={styles.legal}>
    <Button kind="ghost" size="small" onClick={() => openLegal('/privacy')}>
      Privacy Policy
    </Button>
    <span aria-hidden>·</span>
    <Button kind="ghost" size="small" onClick={() => openLegal('/terms')}>
      Terms of Service
    </Button>
  </div>
)
