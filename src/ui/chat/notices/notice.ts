import type { ChatPanelState } from '../panel/controller.ts'
import type { ErrorNotice } from '../panel/problems.ts'

interface NudgeAction {
  label: string
  onClick: () => void
  primary?: boolean
  disabled?: boolean
}

/** The state of Studio, shown for as long as it lasts. */
export interface StatusNotice {
  kind: 'status'
  title: string
  action: NudgeAction
}

export interface WarningNotice {
  kind: 'warning'
  /** Drawn and announced as an error. */
  isError?: boolean
  title: string
  detail: string
  /** Ends the warning. Without it, one that is closed stays away for as long as its cause lasts. */
  onClose?: () => void
}

/** An advice that the user may well ignore. */
export interface NudgeNotice {
  kind: 'nudge'
  id: 'blender-ready' | 'blender' | 'lite-model' | 'context'
  tone: 'quiet' | 'firm'
  title: string
  detail?: string
  /** Percent, or indeterminate while nobody can tell. */
  progress?: number | 'indeterminate'
  actions: NudgeAction[]
  onDismiss: () => void
}

export type ComposerNotice = StatusNotice | WarningNotice | NudgeNotice | ErrorNotice

/** Tells notices apart by what they say. */
export function noticeKey(notice: ComposerNotice): string {
  switch (notice.kind) {
    case 'status':
      return `status:${notice.title}`
    case 'warning':
      return `warning:${notice.title}:${notice.detail}`
    case 'error':
      return `error:${notice.friendly}:${notice.raw}`
    case 'nudge':
      return `nudge:${notice.id}`
  }
}

/** Nothing wants the user's attention, so there is room for an advice. */
export const isCalm = ({ busy, review, composerError, waitReason }: ChatPanelState): boolean =>
  !busy && !review && !composerError && !waitReason
