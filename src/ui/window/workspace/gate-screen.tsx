import { useState } from 'react'
import type { StackBridge } from '../../../bridge/stack-bridge.ts'
import type { AccountActionResult } from '../../../shared/stack.ts'
import { useAuthState } from '../../base/account.ts'
import { LogoMark } from '../../base/brand.tsx'
import { stackBridge } from '../../base/bridges.ts'
import { firstNameOf } from '../../base/names.ts'
import { Button } from '../../controls/button.tsx'
import styles from './gate-screen.module.css'
import type { OpenGate } from './use-gate.ts'

const STEPS = {
  'sign-in': {
    title: 'Welcome to Orvane',
    text: 'Sign in with Roblox so your chats are saved.',
    action: 'Login with Roblox',
    start: (bridge: StackBridge) => bridge.signIn(),
    failure: 'Sign in could not be started.',
  },
  roblox: {
    title: 'Reconnect your Roblox account',
    text: 'Your Roblox account is not linked to Orvane. Reconnect it in your browser to continue.',
    action: 'Reconnect Roblox',
    start: (bridge: StackBridge) => bridge.startAccountPortal({ mode: 'roblox' }),
    failure: 'Could not start Roblox connection.',
  },
}

/** Stands before the window until the user has an account that is linked to Roblox. */
export const GateScreen = ({ stage, phase }: OpenGate) => (
  <div className={styles.screen} data-phase={phase} aria-busy={phase === 'exiting'}>
    <LogoMark title="Orvane" />
    {phase === 'active' ? <Step key={stage} stage={stage} /> : <Welcome />}
  </div>
)

function Step({ stage }: Pick<OpenGate, 'stage'>) {
  const { title, text, action, start, failure } = STEPS[stage]
  const [notice, setNotice] = useState<string>()
  const press = async () => {
    const bridge = stackBridge()
    if (!bridge) return
    setNotice(undefined)
    const { ok, message } = await start(bridge).catch((): AccountActionResult => ({ ok: false, message: null }))
    if (!ok) setNotice(message ?? failure)
  }
  return (
    <>
      <h1 className={styles.title}>{title}</h1>
      <p>{text}</p>
      <Button kind="primary" size="large" onClick={press}>
        {action}
      </Button>
      {notice && (
        <p className={styles.notice} role="alert">
          {notice}
        </p>
      )}
    </>
  )
}

function Welcome() {
  const user = useAuthState()?.user
  const name = firstNameOf(user?.display_name, user?.email, user?.username)
  return (
    <div role="status">
      <p className={styles.title}>Welcome back{name && `, ${name}`}</p>
      <p>Loading your workspace</p>
    </div>
  )
}
