import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { IconClose } from '../base/icons.tsx'
import { readKeybindings } from '../base/keybindings.ts'
import { readReviewPermissionHintSeen, writeReviewPermissionHintSeen } from '../base/prefs.ts'
import { permissionPolicyOfState, type RunModeState } from '../base/run-mode.ts'
import { Button, IconButton } from './button.tsx'
import { KbdHints } from './key-cap.tsx'
import { PermissionsControl } from './permissions-control.tsx'
import styles from './review-card.module.css'
import { middleEllipsis, ScriptPath } from './script-path.tsx'

const TITLE_LENGTH = 72
/** A path is shown whole. Longer ones exist only in places that want to push the card's buttons out of sight. */
const PATH_LENGTH = 300

export interface ReviewCardProps {
  ariaLabel: string
  icon: ReactNode
  title: string
  titleIsPath?: boolean
  /** After the title, such as a "New script" badge. */
  meta?: ReactNode
  approveLabel: string
  /** Approving destroys something. */
  isDangerous?: boolean
  /** What the user should know of every call of this kind. */
  note?: string
  disabled: boolean
  /** What the chat's agent may do without asking. */
  permissionState: RunModeState
  onPermissionChange: (state: RunModeState) => void
  onApprove: () => void
  onReject: () => void
  /** The composer holds words that go with a rejection. */
  hasRevisionNote?: boolean
  children?: ReactNode
}

/** The frame of every change that waits for the user's decision. */
export function ReviewCard({
  ariaLabel,
  icon,
  title,
  titleIsPath = false,
  meta,
  approveLabel,
  isDangerous = false,
  note,
  disabled,
  permissionState,
  onPermissionChange,
  onApprove,
  onReject,
  hasRevisionNote = false,
  children,
}: ReviewCardProps) {
  const { hintVisible, dismissHint } = usePermissionHint(permissionState)
  const bindings = readKeybindings()

  const changePermissions = (next: RunModeState) => {
    if (hintVisible && permissionPolicyOfState(next) === 'run-everything') dismissHint()
    onPermissionChange(next)
  }

  return (
    <section
      className={styles.card}
      aria-label={ariaLabel}
      data-dangerous={isDangerous}
      data-shrinks={Boolean(children)}
    >
      <header className={styles.head}>
        {icon}
        <span className={styles.title} title={title}>
          {titleIsPath ? <ScriptPath path={title} maxLen={PATH_LENGTH} /> : middleEllipsis(title, TITLE_LENGTH)}
        </span>
        {meta}
      </header>
      {children && <div className={styles.body}>{children}</div>}
      {note && (
        <div className={styles.hint} role="note">
          <p>{note}</p>
        </div>
      )}
      {hintVisible && !note && (
        <div className={styles.hint} role="note">
          <p>Allowlist asks each time. Run everything continues without asking, including this one.</p>
          <IconButton label="Dismiss" size="small" onClick={dismissHint}>
            <IconClose size={14} />
          </IconButton>
        </div>
      )}
      <footer className={styles.footer}>
        <PermissionsControl variant="review" value={permissionState} onChange={changePermissions} disabled={disabled} />
        <div className={styles.buttons}>
          <Button kind="ghost" disabled={disabled} onClick={onReject}>
            {hasRevisionNote ? 'Reject & Revise' : 'Reject'}
            <KbdHints binding={bindings.rejectReview} />
          </Button>
          {/* While the composer holds words, its key sends them and approves nothing. */}
          <Button
            kind={hasRevisionNote ? 'secondary' : isDangerous ? 'danger' : 'primary'}
            disabled={disabled}
            onClick={onApprove}
          >
            {approveLabel}
            {!hasRevisionNote && <KbdHints binding={bindings.modEnter} onAccent />}
          </Button>
        </div>
      </footer>
    </section>
  )
}

/** Explains the two policies until the user has seen it through, on this card or an earlier one. */
function usePermissionHint(permissionState: RunModeState) {
  const policy = permissionPolicyOfState(permissionState)
  const [visible, setVisible] = useState(() => !readReviewPermissionHintSeen() && policy === 'allowlist')
  const dismissHint = useCallback(() => {
    writeReviewPermissionHintSeen(true)
    setVisible(false)
  }, [])

  // The policy can also change by shortcut or in the settings: then the user knows it, too.
  useEffect(() => {
    if (visible && policy === 'run-everything') dismissHint()
  }, [visible, policy, dismissHint])
  return { hintVisible: visible, dismissHint }
}
