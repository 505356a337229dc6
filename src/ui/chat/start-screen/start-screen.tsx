import { type ReactNode, useState } from 'react'
import type { Readiness, ReadinessStep } from '../../../shared/studio.ts'
import { Logo, ProfileAvatar, StartScreenBrand } from '../../base/brand.tsx'
import { IconWarn } from '../../base/icons.tsx'
import { dayPeriod, firstNameOf, hasUsablePlaceName, placeNameForWelcome, shortPlaceName } from '../../base/names.ts'
import { readHideWelcomeName, usePref } from '../../base/prefs.ts'
import type { ConnectionStatus } from '../../base/studio-connection.ts'
import { Tooltip } from '../../controls/tooltip.tsx'
import { buildWelcomeHeadlines } from './headlines.ts'
import styles from './start-screen.module.css'

export type StartStatus = 'waiting' | 'setup' | 'ready'

export function startStatusOf(connection: ConnectionStatus, readiness?: Readiness): StartStatus {
  if (connection !== 'connected') return 'waiting'
  if (readiness?.status !== 'needs-setup') return 'ready'
  const left = stepsLeft(readiness)
  const mustAct = (steps: ReadinessStep[]) => steps.some(({ status }) => status === 'action-needed')
  // If no step needs an action, the steps that could not be verified are in the way.
  return mustAct(left) || (left.length > 0 && !mustAct(readiness.steps)) ? 'setup' : 'ready'
}

interface StartScreenProps {
  /** The place that is open in Studio, or "No place". */
  projectName: string
  /** Whether Studio is missing, needs something first, or is ready. */
  status: StartStatus
  readiness?: Readiness
  composer?: ReactNode
  displayName?: string | null
  email?: string | null
  username?: string | null
  avatarUrl?: string | null
}

/** What an empty chat shows in place of its log. */
export function StartScreen({ projectName, status, readiness, composer, ...user }: StartScreenProps) {
  const hideName = usePref('hideWelcomeName', readHideWelcomeName)
  const firstName = hideName ? undefined : firstNameOf(user.displayName, user.email, user.username)
  const place = hasUsablePlaceName(projectName) ? projectName.trim() : ''
  const steps = status === 'setup' ? stepsLeft(readiness) : []

  // Another name or place deserves another line.
  const welcome = <WelcomeTitle key={`${firstName} ${place}`} place={place} firstName={firstName} />
  return (
    <div className={styles.screen}>
      {/* What it greets for changes only with these, and then it comes in anew. */}
      <div key={status === 'waiting' ? status : `${status} ${place}`} className={styles.greeting}>
        {status === 'setup' ? (
          <>
            <StartScreenBrand lockup={null} title={place ? welcome : <h1 className={styles.title}>Almost ready</h1>} />
            <p className={styles.left}>
              {steps.length === 1 ? 'One step left in Studio.' : `${steps.length} steps left in Studio.`}
            </p>
          </>
        ) : (
          <StartScreenBrand lockup={<Lockup {...user} />} title={welcome} />
        )}
      </div>
      <div className={styles.composer}>{composer}</div>
      {steps.length > 0 && (
        <ul className={styles.steps}>
          {steps.map(({ id, title, detail, status }) => (
            <li key={id} className={styles.step}>
              {status === 'action-needed' ? <IconWarn /> : <span className={styles.dot} />}
              <strong>{title}</strong>
              <span className={styles.detail}>{detail}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/**
 * The open steps, without those for the model's key and the choice of a place: these are shown above the composer and
 * in the title bar.
 */
const stepsLeft = (readiness?: Readiness): ReadinessStep[] =>
  readiness?.steps.filter(({ id, status }) => status !== 'ok' && id !== 'provider-auth' && id !== 'pick-studio') ?? []

const Lockup = ({ avatarUrl, displayName, email }: Pick<StartScreenProps, 'avatarUrl' | 'displayName' | 'email'>) =>
  avatarUrl ? (
    <span className={styles.lockup}>
      <ProfileAvatar {...{ avatarUrl, displayName, email }} />
      <span aria-hidden>×</span>
      <Logo markOnly markClassName={styles.mark} />
    </span>
  ) : (
    <Logo markOnly />
  )

function WelcomeTitle({ place, firstName }: { place: string; firstName?: string }) {
  const experience = placeNameForWelcome(place)
  const short = shortPlaceName(experience)
  const [line] = useState(() => {
    const lines = buildWelcomeHeadlines({ period: dayPeriod(new Date()), firstName, place: short })
    return lines[Math.floor(Math.random() * lines.length)] ?? ''
  })
  const title = <h1 className={styles.title}>{line}</h1>
  const hidesSome = place !== experience || (short !== experience && line.includes('…'))
  return hidesSome ? <Tooltip label={place}>{title}</Tooltip> : title
}
