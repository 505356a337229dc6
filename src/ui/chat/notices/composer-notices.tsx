import { useState } from 'react'
import { IconWarn } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import { ProgressBar } from '../../controls/progress-bar.tsx'
import type { ChatController } from '../panel/controller.ts'
import { Bar } from './bar.tsx'
import styles from './composer-notices.module.css'
import { ErrorBar } from './error-bar.tsx'
import { type ComposerNotice, type NudgeNotice, noticeKey, type StatusNotice, type WarningNotice } from './notice.ts'

interface ComposerNoticesProps {
  panel: ChatController
  notices: readonly ComposerNotice[]
}

/** The notices, one bar each. A warning that the user closed returns only after its cause was gone and came back. */
export function ComposerNotices({ panel, notices }: ComposerNoticesProps) {
  const [closed, setClosed] = useState<readonly string[]>([])
  const raised = notices.map(noticeKey)
  const stillClosed = closed.filter((key) => raised.includes(key))
  if (stillClosed.length < closed.length) setClosed(stillClosed)

  return notices
    .filter((notice) => !stillClosed.includes(noticeKey(notice)))
    .map((notice) => {
      const key = noticeKey(notice)
      const close = (notice.kind === 'warning' && notice.onClose) || (() => setClosed([...stillClosed, key]))
      return <NoticeBar key={key} panel={panel} notice={notice} onClose={close} />
    })
}

interface NoticeBarProps {
  panel: ChatController
  notice: ComposerNotice
  /** Called when the user closes a warning. */
  onClose: () => void
}

function NoticeBar({ panel, notice, onClose }: NoticeBarProps) {
  switch (notice.kind) {
    case 'status':
      return <StatusBar notice={notice} />
    case 'warning':
      return <WarningBar notice={notice} onClose={onClose} />
    case 'error':
      return <ErrorBar panel={panel} notice={notice} />
    case 'nudge':
      return <NudgeBar notice={notice} />
  }
}

const StatusBar = ({ notice: { title, action } }: { notice: StatusNotice }) => (
  <Bar
    tone="neutral"
    mark={<span className={styles.dot} />}
    title={title}
    actions={
      <Button size="small" disabled={action.disabled} onClick={action.onClick}>
        {action.label}
      </Button>
    }
  />
)

const WarningBar = ({
  notice: { title, detail, isError },
  onClose,
}: {
  notice: WarningNotice
  onClose: () => void
}) => (
  <Bar
    tone={isError ? 'danger' : 'warning'}
    isAlert={isError}
    mark={<IconWarn />}
    title={title}
    detail={detail}
    onClose={onClose}
  />
)

const NudgeBar = ({ notice: { id, tone, title, detail, progress, actions, onDismiss } }: { notice: NudgeNotice }) => (
  <Bar
    name={id}
    tone={tone === 'firm' ? 'accent' : 'neutral'}
    title={title}
    detail={detail}
    actions={actions.map(({ label, primary, disabled, onClick }) => (
      <Button key={label} size="small" kind={primary ? 'primary' : 'ghost'} disabled={disabled} onClick={onClick}>
        {label}
      </Button>
    ))}
    onClose={onDismiss}
  >
    {progress !== undefined && (
      <div className={styles.progress}>
        <ProgressBar label={title} value={progress} />
      </div>
    )}
  </Bar>
)
