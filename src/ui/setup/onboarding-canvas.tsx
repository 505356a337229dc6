import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react'
import { Logo } from '../base/brand.tsx'
import { tesselyn } from '../base/bridges.ts'
import { Button } from '../controls/button.tsx'
import type { ConnectStepsDone, StudioFacts } from './connect-checklist.ts'
import { ConnectSteps } from './connect-steps.tsx'
import { reportOnboarding, reportStep } from './onboarding-report.ts'
import styles from './screens.module.css'
import { CONNECT_STEPS } from './studio-connect-guide.tsx'
import { useConnectSteps } from './use-connect-steps.ts'

/** Long enough to see the second tick. */
const HOLD_MS = 780
/** As long as the main process takes to grow the window. */
const RESIZE_MS = 320
const EXIT_MS = 280

const isAppFocused = () => document.visibilityState === 'visible' && document.hasFocus()

function onFocusChange(listener: () => void) {
  const listeners = new AbortController()
  window.addEventListener('focus', listener, { signal: listeners.signal })
  window.addEventListener('blur', listener, { signal: listeners.signal })
  document.addEventListener('visibilitychange', listener, { signal: listeners.signal })
  return () => listeners.abort()
}

const useAppFocused = () => useSyncExternalStore(onFocusChange, isAppFocused)

function useTimeout(isRunning: boolean, ms: number, onEnd: () => void) {
  const end = useEffectEvent(onEnd)
  useEffect(() => {
    if (!isRunning) return
    const timer = setTimeout(() => end(), ms)
    return () => clearTimeout(timer)
  }, [isRunning, ms])
}

/** While the user is in Studio the ticks wait, so that they are seen to happen. */
function useRevealed(live: ConnectStepsDone, isFocused: boolean): ConnectStepsDone {
  const [revealedDone, setRevealedDone] = useState({ launch: false, connect: false })
  if (isFocused && (live.launch !== revealedDone.launch || live.connect !== revealedDone.connect)) setRevealedDone(live)

  const reportedSteps = useRef(new Set<string>())
  useEffect(() => {
    for (const step of ['launch', 'connect'] as const) {
      if (!revealedDone[step] || reportedSteps.current.has(step)) continue
      reportedSteps.current.add(step)
      reportStep(step)
    }
  }, [revealedDone])
  return revealedDone
}

interface OnboardingCanvasProps {
  studio: StudioFacts
  /** Shown again on request: a place that is connected already does not end it. */
  replay?: boolean
  onDone: () => void
}

/** The first-run checklist. It ends by itself when a place is connected. */
export function OnboardingCanvas({ studio, replay = false, onDone }: OnboardingCanvasProps) {
  useEffect(() => reportOnboarding({ action: 'started' }), [])
  const [phase, setPhase] = useState<'checklist' | 'growing' | 'exit'>('checklist')
  const [forceComplete, setForceComplete] = useState(false)
  const isFocused = useAppFocused()
  const live = useConnectSteps(studio)
  const revealedDone = useRevealed(live, isFocused && !forceComplete)

  // The steps rise in only once the user is there to see it.
  const [entered, setEntered] = useState(false)
  if (isFocused && !entered) setEntered(true)

  const [wasPlaceReady, setWasPlaceReady] = useState(replay && live.connect)
  if (wasPlaceReady && !live.connect) setWasPlaceReady(false)

  function grow() {
    void tesselyn().completeOnboarding()
    setPhase('growing')
  }
  function skip() {
    if (revealedDone.connect) return grow()
    reportOnboarding({ action: 'skipped' })
    setForceComplete(true)
  }
  useTimeout(phase === 'checklist' && (forceComplete || (live.connect && isFocused && !wasPlaceReady)), HOLD_MS, grow)
  useTimeout(phase === 'growing', RESIZE_MS, () => setPhase('exit'))
  useTimeout(phase === 'exit', EXIT_MS, onDone)

  return (
    <div className={styles.screen}>
      <div className={styles.checklist} data-entered={entered} data-leaving={phase === 'exit'}>
        <Logo />
        <h1 className={styles.title}>Let’s get set up</h1>
        <ConnectSteps
          labels={CONNECT_STEPS}
          done={forceComplete ? { launch: true, connect: true } : revealedDone}
          opensHowTo={!live.connect}
        />
      </div>
      {phase === 'checklist' && !forceComplete && (
        <Button kind="ghost" className={styles.corner} onClick={skip}>
          {live.connect ? 'Done' : 'Skip'}
        </Button>
      )}
    </div>
  )
}
