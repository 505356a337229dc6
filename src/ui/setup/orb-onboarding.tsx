/*
 * Runs the whole set-up as a full-screen dialog in which an orb talks and the user answers through
 * one widget at a time. The conversation object owns the log and the awaited step; the component
 * hands it fresh facts after each render, starts it on mount and draws whatever its store holds.
 * Widgets answer through `advance`, with the user's words and, if needed, the line the orb says
 * back. The sign-in widget has no such call, so that step is left only when the facts change.
 */
import { Dialog } from '@base-ui/react/dialog'
import { useEffect, useRef, useState } from 'react'
import { SignInCard } from '../account/sign-in-card.tsx'
import { useAuthState } from '../base/account.ts'
import { type AppearanceChoice, PALETTES } from '../base/appearance.ts'
import { ProfileAvatar } from '../base/brand.tsx'
import { applyDefaultRunMode } from '../base/default-run-mode.ts'
import { prefersReducedMotion } from '../base/media-query.ts'
import { firstNameOf } from '../base/names.ts'
import { runModeState } from '../base/run-mode.ts'
import { useStore } from '../base/store.ts'
import { Badge } from '../controls/badge.tsx'
import { Button } from '../controls/button.tsx'
import { StepDots } from '../controls/step-dots.tsx'
import type { OrbState } from '../effects/orb/states.ts'
import { ThinkingOrb } from '../effects/orb/thinking-orb.tsx'
import type { ConnectStepsDone, StudioFacts } from './connect-checklist.ts'
import { ConnectSteps } from './connect-steps.tsx'
import { LookPicker } from './look-picker.tsx'
import { reportStep } from './onboarding-report.ts'
import { createOrbConversation, progressOf, type Step } from './orb-conversation.ts'
import styles from './orb-onboarding.module.css'
import screenStyles from './screens.module.css'
import { APPEARANCES, AUTONOMY_CHOICES, RECOMMENDED_AUTONOMY } from './setup-choices.ts'
import { useConnectSteps } from './use-connect-steps.ts'

const STUDIO_LABELS = { launch: 'Roblox Studio is open', connect: 'Connected to your place' }
/**
 * Steps that are not listed fall back to `listening` while they wait for an answer; with no step
 * awaited the orb is `working`.
 */
const AWAITING_ORB: Partial<Record<Step, OrbState>> = { studio: 'connecting', done: 'breathing' }

/** At once: the dialog's own first focus comes a frame later, and would take it from the first widget. */
const takeFocus = (screen: HTMLElement | null) => screen?.focus()

interface OrbOnboardingProps {
  look: AppearanceChoice
  studio: StudioFacts
  /** The connected place, if there is one. */
  projectName?: string
  /** The application has a backend, so that signing in is a step. */
  remote: boolean
  /**
   * Called on Escape, by "Skip setup" and by the last button. The dialog is permanently `open`, so
   * it stays on screen until the parent stops rendering it.
   */
  onClose: () => void
}

/** The whole set-up as a short conversation. Development builds offer it. */
export function OrbOnboarding({ look, studio, projectName, remote, onClose }: OrbOnboardingProps) {
  const auth = useAuthState()
  // Any status other than signed in, including no auth state yet, counts as no user.
  const user = auth?.status === 'signed-in' ? auth.user : null
  const done = useConnectSteps(studio)
  const firstName = firstNameOf(user?.display_name, user?.email, user?.username)
  // A new object on each render, so it is no use as an effect dependency.
  const facts = { remote, signedIn: user !== null, placeReady: done.connect, projectName, firstName }

  // The initialiser runs once per mount, so the conversation and its log survive re-renders. The
  // facts given here are only the first ones.
  const [conversation] = useState(() => createOrbConversation(facts, { reducedMotion: prefersReducedMotion() }))
  // Without a dependency list this runs after each render, which is how a finished sign-in or a
  // newly connected place gets through. It stands before the effect that starts the conversation,
  // so on mount the update comes first. `update` must not publish a change when the facts are
  // equal, or render and effect would drive each other in a loop.
  useEffect(() => conversation.update(facts))
  useEffect(() => {
    reportStep('setup_viewed')
    // What `start` returns becomes the effect's clean-up, called on unmount.
    return conversation.start()
  }, [conversation])
  const { entries, isTyping, current, awaited } = useStore(conversation.state, (state) => state)

  const end = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these adds something at the end
  useEffect(() => {
    const behavior = prefersReducedMotion() ? 'instant' : 'smooth'
    // A widget is aligned by its top edge, so that a tall one is read from its beginning; without
    // one, the newest line is brought in at the bottom.
    end.current?.scrollIntoView({ block: awaited ? 'start' : 'end', behavior })
  }, [entries, isTyping, awaited])

  // During sign-in, requests to close are dropped and the skip button is gone. An entry is past
  // while its id is below the number of entries: with three entries, ids 1 and 2 are past and id 3
  // is not. The widget is keyed by step, so each step mounts a new one and focus is set again.
  return (
    <Dialog.Root open onOpenChange={() => awaited !== 'signin' && onClose()} disablePointerDismissal>
      <Dialog.Portal>
        <Dialog.Popup
          className={styles.screen}
          aria-label="Set up Orvane"
          initialFocus={false}
          finalFocus={false}
          ref={takeFocus}
        >
          <ThinkingOrb className={styles.orb} state={awaited ? (AWAITING_ORB[awaited] ?? 'listening') : 'working'} />
          <div className={styles.scroller}>
            <div className={styles.log} role="log">
              {entries.map(({ id, who, text }) => (
                <p key={id} className={styles.entry} data-who={who} data-past={id < entries.length}>
                  <span>{text}</span>
                  {who === 'user' && user && (
                    <ProfileAvatar avatarUrl={user.avatar_url} displayName={user.display_name} email={user.email} />
                  )}
                </p>
              ))}
              {isTyping && <span className={styles.typing} role="img" aria-label="Orvane is typing" />}
            </div>
            <div ref={end} className={styles.end}>
              {awaited && (
                <Widget key={awaited} step={awaited} advance={conversation.advance} {...{ look, done, onClose }} />
              )}
            </div>
          </div>
          <div className={styles.progress}>
            {current !== 'hello' && current !== 'done' && <StepDots {...progressOf(current, facts)} />}
          </div>
          {awaited !== 'done' && awaited !== 'signin' && (
            <Button kind="ghost" className={screenStyles.corner} onClick={onClose}>
              Skip setup
            </Button>
          )}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

interface WidgetProps extends Pick<OrbOnboardingProps, 'look' | 'onClose'> {
  step: Step
  done: ConnectStepsDone
  /**
   * `reply` is entered as the user's words, `answer` as the orb's response to them.
   */
  advance: (answer: { reply: string; answer?: string }) => void
}

/** A frame later: a radio that is focused before its group knows it loses the arrow keys. */
function focusFirstControl(widget: HTMLElement | null) {
  // The first match in document order wins, whichever half of the selector it fits. Buttons that
  // expand something are passed over, open or closed.
  const control = widget?.querySelector<HTMLElement>('[role="radio"][aria-checked="true"], button:not([aria-expanded])')
  // The parent scrolls the widget into view itself; a scroll caused by focus would interfere with
  // that.
  const frame = requestAnimationFrame(() => control?.focus({ preventScroll: true }))
  // Serves as the ref's clean-up, so a widget that is replaced within the frame does not take
  // focus afterwards.
  return () => cancelAnimationFrame(frame)
}

/** What the awaited step is answered with. */
function Widget({ step, look, done, advance, onClose }: WidgetProps) {
  // Saves nothing; it only puts the current look into words. Palette "Blue" with appearance
  // `system` becomes "Blue, Auto".
  function confirmLook() {
    reportStep('setup_look')
    const palette = PALETTES.find(({ id }) => id === look.palette)
    const appearance = APPEARANCES.find(({ value }) => value === look.appearance)
    advance({ reply: `${palette?.label}, ${appearance?.label}` })
  }
  // One click both applies the run mode and answers the step. Mind the names: the choice's title
  // is sent as the user's `reply`, and the choice's own `reply` is sent as the orb's `answer`.
  function chooseAutonomy({ id, title, reply }: (typeof AUTONOMY_CHOICES)[number]) {
    applyDefaultRunMode(runModeState(id))
    advance({ reply: title, answer: reply })
  }

  return (
    <div ref={focusFirstControl} className={styles.widget}>
      {step === 'look' && (
        <>
          <LookPicker {...look} />
          <Button kind="primary" size="large" onClick={confirmLook}>
            Continue
          </Button>
        </>
      )}
      {step === 'autonomy' && (
        <fieldset className={styles.choices} aria-label="How much I do on my own">
          {AUTONOMY_CHOICES.map((choice) => (
            <button key={choice.id} type="button" className={styles.choice} onClick={() => chooseAutonomy(choice)}>
              <strong>{choice.title}</strong>
              {choice.id === RECOMMENDED_AUTONOMY && <Badge tone="accent">Recommended</Badge>}
              <small>{choice.line}</small>
            </button>
          ))}
        </fieldset>
      )}
      {step === 'studio' && (
        <>
          <ConnectSteps labels={STUDIO_LABELS} done={done} />
          <Button size="large" onClick={() => advance({ reply: 'Not now' })}>
            Not now
          </Button>
        </>
      )}
      {step === 'signin' && <SignInCard variant="gate" />}
      {step === 'done' && (
        <Button kind="primary" size="large" onClick={onClose}>
          Start building
        </Button>
      )}
    </div>
  )
}
