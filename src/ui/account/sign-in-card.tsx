import { useRef, useState } from 'react'
import { sleep } from '../../shared/timing.ts'
import { useAuthState } from '../base/account.ts'
import { stackBridge } from '../base/bridges.ts'
import { Button } from '../controls/button.tsx'
import { Note } from '../controls/note.tsx'
import styles from './sign-in.module.css'
import { TrustLink } from './trust-link.tsx'

/** The browser takes a moment to come forward, also when the request was answered at once. */
const OPENING_MIN_MS = 1500
const RAW_NOTICE_MAX_LEN = 100

/** Long texts are technical errors, which tell the user nothing. */
const humanizeNotice = (raw: string): string =>
  raw.length > RAW_NOTICE_MAX_LEN ? 'Something went wrong signing in. Try again.' : raw

/** Opens the browser for the sign-in. Its outcome arrives as a new auth state. */
function useSignIn() {
  const isInFlight = useRef(false)
  const [notice, setNotice] = useState<string>()
  const [openingCount, setOpeningCount] = useState(0)

  async function signIn() {
    const bridge = stackBridge()
    if (!bridge || isInFlight.current) return
    isInFlight.current = true
    setNotice(undefined)
    setOpeningCount((count) => count + 1)
    const leastWait = sleep(OPENING_MIN_MS)
    const answer = await bridge.signIn().catch(() => undefined)
    isInFlight.current = false
    if (!answer?.ok) setNotice(answer?.message || 'Sign in could not be started.')
    await leastWait
    setOpeningCount((count) => count - 1)
  }
  return { signIn, notice, isOpening: openingCount > 0 }
}

const RobloxMark = () => (
  <svg width="1rem" height="1rem" viewBox="0 0 24 24" fill="currentColor" aria-hidden>
    <path fillRule="evenodd" transform="rotate(15 12 12)" d="M3 3h18v18H3zM9.5 9.5v5h5v-5z" />
  </svg>
)

export function SignInCard({ variant }: { variant: 'gate' | 'panel' }) {
  const { signIn, notice, isOpening } = useSignIn()
  const error = useAuthState()?.error
  const isGate = variant === 'gate'
  return (
    <div className={styles.card} data-variant={variant}>
      {isGate && <h1 className={styles.title}>Welcome to Orvane</h1>}
      <Button kind="primary" size="large" className={styles.login} icon={isGate && <RobloxMark />} onClick={signIn}>
        {isOpening ? 'Opening browser…' : 'Login with Roblox'}
      </Button>
      {notice && <Note kind="error">{humanizeNotice(notice)}</Note>}
      {/* A failed start is also the error of the auth state. */}
      {error && error !== notice && <Note kind="status">{humanizeNotice(error)}</Note>}
      {isGate && <TrustLink />}
    </div>
  )
}

/** For a session that the backend no longer accepts. */
export function SignInRequired({ inline = false }: { inline?: boolean }) {
  const { signIn } = useSignIn()
  return (
    <div className={styles.required} data-inline={inline} role="alert">
      <strong>Sign in to continue</strong>
      <Button kind="primary" onClick={signIn}>
        Sign in
      </Button>
    </div>
  )
}
