import { useEffect, useRef, useState } from 'react'
import type { AuthState } from '../../shared/stack.ts'
import { SignInCard } from '../account/sign-in-card.tsx'
import { useIdentitySync } from '../account/use-identity-sync.ts'
import { useAuthState } from '../base/account.ts'
import { LogoMark, ProfileAvatar } from '../base/brand.tsx'
import { stackBridge, stackFn } from '../base/bridges.ts'
import { firstNameOf } from '../base/names.ts'
import { Button } from '../controls/button.tsx'
import { Note } from '../controls/note.tsx'
import { StepDots } from '../controls/step-dots.tsx'
import { reportStep } from './onboarding-report.ts'
import styles from './screens.module.css'

const ROBLOX_SYNC_MIN_GAP_MS = 4000
const ROBLOX_POLL_MS = 8000

export interface OpenGate {
  stage: 'sign-in' | 'roblox'
  /** The screen welcomes a user who has just signed in, and then fades away. */
  phase: 'active' | 'success' | 'exiting'
}

function useGateReports({ stage, phase }: OpenGate, auth?: AuthState) {
  useEffect(() => {
    if (phase === 'active') reportStep(stage === 'roblox' ? 'roblox_prompted' : 'auth_started')
  }, [stage, phase])

  const reported = useRef({ auth: false, roblox: false })
  const status = auth?.status
  const isLinked = Boolean(auth?.user?.roblox_user_id)
  useEffect(() => {
    if (status === 'signed-out') reported.current.auth = false
    if (status !== 'signed-in') return
    if (!reported.current.auth) reportStep('auth_completed')
    if (isLinked && !reported.current.roblox) reportStep(stage === 'roblox' ? 'roblox_linked' : 'roblox_already_linked')
    reported.current = { auth: true, roblox: reported.current.roblox || isLinked }
  }, [status, isLinked, stage])
}

/** Stands before the window until the user has an account that is linked to Roblox. */
export function AccountGate({ setupProgress = false, ...gate }: OpenGate & { setupProgress?: boolean }) {
  const { stage, phase } = gate
  const auth = useAuthState()
  const isActive = phase === 'active'
  useGateReports(gate, auth)
  // The link that the browser sends back after linking may never arrive.
  useIdentitySync({
    isOn: isActive && stage === 'roblox' && auth?.status === 'signed-in',
    minGapMs: ROBLOX_SYNC_MIN_GAP_MS,
    pollMs: ROBLOX_POLL_MS,
  })

  return (
    <div className={styles.screen} data-leaving={phase === 'exiting'} aria-busy={phase === 'exiting'}>
      <div key={isActive ? stage : 'welcome'} className={styles.card}>
        {isActive ? <LogoMark title="Orvane" className={styles.mark} /> : <Welcome user={auth?.user} />}
        {isActive && (stage === 'sign-in' ? <SignInCard variant="gate" /> : <ReconnectRoblox />)}
      </div>
      {isActive && setupProgress && <StepDots step={3} total={3} />}
    </div>
  )
}

/** Returns the notice to show, if there is one. */
async function openRobloxLinkPage(): Promise<string | undefined> {
  const startAccountPortal = stackFn(stackBridge(), 'startAccountPortal')
  if (!startAccountPortal) return 'Update Orvane to connect Roblox.'
  return startAccountPortal({ mode: 'roblox' }).then(
    ({ ok, message }) => (ok ? undefined : message || 'Could not open your browser.'),
    () => 'Could not start Roblox connection.',
  )
}

function ReconnectRoblox() {
  const [notice, setNotice] = useState<string>()
  const reconnect = async () => {
    setNotice(undefined)
    setNotice(await openRobloxLinkPage())
  }
  return (
    <>
      <h1 className={styles.title}>Reconnect your Roblox account</h1>
      <p className={styles.copy}>
        Your Roblox account is not linked to Orvane. Reconnect it in your browser to continue.
      </p>
      <Button kind="primary" size="large" onClick={reconnect}>
        Reconnect Roblox
      </Button>
      {notice && <Note kind="error">{notice}</Note>}
    </>
  )
}

function Welcome({ user }: Partial<Pick<AuthState, 'user'>>) {
  const name = firstNameOf(user?.display_name, user?.email, user?.username)
  return (
    <div className={styles.welcome} role="status">
      <ProfileAvatar
        className={styles.avatar}
        avatarUrl={user?.avatar_url}
        displayName={user?.display_name}
        email={user?.email}
      />
      <h1 className={styles.title}>Welcome back{name && `, ${name}`}</h1>
      <p className={styles.copy}>Loading your workspace</p>
    </div>
  )
}
