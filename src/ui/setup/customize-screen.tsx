import { useEffect, useState } from 'react'
import type { AppearanceChoice } from '../base/appearance.ts'
import { LogoMark } from '../base/brand.tsx'
import { applyDefaultRunMode } from '../base/default-run-mode.ts'
import { prefersReducedMotion } from '../base/media-query.ts'
import { runModeState } from '../base/run-mode.ts'
import { Button } from '../controls/button.tsx'
import { Segments } from '../controls/choice-group.tsx'
import { Note } from '../controls/note.tsx'
import { StepDots } from '../controls/step-dots.tsx'
import styles from './customize-screen.module.css'
import { LookPicker } from './look-picker.tsx'
import { reportStep } from './onboarding-report.ts'
import { Preview } from './preview.tsx'
import { AUTONOMY_CHOICES, type Autonomy } from './setup-choices.ts'

const SCREEN_LEAVE_MS = 260
const screenLeaveMs = () => (prefersReducedMotion() ? 0 : SCREEN_LEAVE_MS)

const AUTONOMY_OPTIONS = AUTONOMY_CHOICES.map(({ id, title }) => ({ value: id, label: title }))

interface CustomizeScreenProps {
  look: AppearanceChoice
  /** Of the whole set-up; without it no progress is shown. */
  totalSteps?: number
  onDone: () => void
}

/** Every choice applies at once, and stays however the screen is left. */
export function CustomizeScreen({ look, totalSteps, onDone }: CustomizeScreenProps) {
  const [autonomy, setAutonomy] = useState<Autonomy>('ask')
  const [isLeaving, setIsLeaving] = useState(false)
  useEffect(() => reportStep('setup_viewed'), [])
  useEffect(() => applyDefaultRunMode(runModeState(autonomy)), [autonomy])

  function finish(how: 'continue' | 'skip') {
    if (isLeaving) return
    if (how === 'continue') reportStep('setup_look')
    setIsLeaving(true)
    setTimeout(onDone, screenLeaveMs())
  }

  return (
    <div className={styles.screen} data-closing={isLeaving}>
      <div className={styles.column}>
        <div className={styles.form}>
          <div className={styles.head}>
            <LogoMark title="Orvane" />
            <h1 className={styles.title}>Make it yours</h1>
          </div>
          <div className={styles.block} style={{ '--order': 1 }}>
            <h2>Color</h2>
            <LookPicker {...look} />
          </div>
          <div className={styles.block} style={{ '--order': 2 }}>
            <h2>Autonomy</h2>
            <div className={styles.look}>
              <Segments
                asRadios
                label="How Orvane works with you"
                value={autonomy}
                options={AUTONOMY_OPTIONS}
                onChange={setAutonomy}
              />
            </div>
            <Note kind="status">{AUTONOMY_CHOICES.find(({ id }) => id === autonomy)?.line}</Note>
          </div>
          <div className={styles.actions} style={{ '--order': 3 }}>
            <Button kind="primary" size="large" onClick={() => finish('continue')}>
              Continue
            </Button>
            <Button kind="ghost" size="large" onClick={() => finish('skip')}>
              Not now
            </Button>
          </div>
          {totalSteps && <StepDots step={2} total={totalSteps} />}
        </div>
      </div>
      <div className={styles.stage}>
        <Preview style={autonomy} />
      </div>
    </div>
  )
}
