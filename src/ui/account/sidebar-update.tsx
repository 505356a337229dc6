/*
 * Shows the update notice as one button and runs the action that fits its kind. updateNoticeOf
 * picks the notice, press picks the action, and run holds the button disabled until the action has
 * answered. The hint that an action returns replaces the tooltip. A renderer update first asks for
 * confirmation, and the second click applies it.
 */
import { useState } from 'react'
import type { UpdateStatuses } from '../../shared/stack.ts'
import { IconDownload } from '../base/icons.tsx'
import { Tooltip } from '../controls/tooltip.tsx'
import styles from './sidebar-update.module.css'
import { applyRendererUpdate, openDownloadPage, restartToUpdate, updateNoticeOf } from './update-notice.ts'

/** Shown only while an update needs the user. A reload interrupts the user, so it takes two clicks. */
export function SidebarUpdate({ statuses }: { statuses: UpdateStatuses }) {
  const [isConfirming, setIsConfirming] = useState(false)
  const [isApplying, setIsApplying] = useState(false)
  const [hint, setHint] = useState<string>()
  const notice = updateNoticeOf(statuses)
  if (!notice) return null

  const { kind, label, tooltip } = notice
  const { downloadUrl } = statuses.app
  // The kinds app-ready and app-downloading only inform. A download without a URL has nothing to
  // open either.
  const hasAction = kind === 'renderer' || kind === 'app-restart' || (kind === 'app-download' && downloadUrl)
  const isDisabled = isApplying || !hasAction
  const isReloadStep = kind === 'renderer' && (isApplying || isConfirming)
  const details = isReloadStep ? [isApplying ? 'Reloading…' : 'Confirm reload'] : notice.details

  // There is no catch here, so an action has to turn its failures into a returned hint. A
  // rejection would leave isApplying set and the button disabled.
  async function run(action: () => Promise<string | undefined>) {
    setIsApplying(true)
    setHint(undefined)
    setHint(await action())
    setIsApplying(false)
    setIsConfirming(false)
  }
  function press() {
    // aria-disabled does not stop clicks, so this check does.
    if (isDisabled) return
    if (kind === 'app-restart') return run(restartToUpdate)
    if (kind === 'app-download') return downloadUrl && run(() => openDownloadPage(downloadUrl))
    if (isConfirming) return run(applyRendererUpdate)
    setIsConfirming(true)
    setHint('Click again to reload.')
  }

  return (
    <div role="status">
      <Tooltip label={hint ?? tooltip} side="right" answersPress>
        {/* Only aria-disabled: a disabled button would not show its tooltip. */}
        <button type="button" className={styles.notice} aria-disabled={isDisabled} onClick={press}>
          <IconDownload />
          <span className={styles.label}>{label}</span>{' '}
          <span className={styles.details}>{details.filter(Boolean).join(' ')}</span>
        </button>
      </Tooltip>
    </div>
  )
}
