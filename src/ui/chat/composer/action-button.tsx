import type { MouseEvent, RefObject } from 'react'
import type { Theme } from '../../base/appearance.ts'
import { IconSend, IconStop } from '../../base/icons.tsx'
import { useStore } from '../../base/store.ts'
import { IconButton } from '../../controls/button.tsx'
import { StopButtonBeam } from '../../effects/glow/beams.tsx'
import { isTurnInProgress } from '../panel/activity.ts'
import type { ChatController, ChatPanelState } from '../panel/controller.ts'
import { isApiKeyMissing } from '../panel/inputs.ts'
import { isMutatingReview } from '../panel/reviews.ts'
import styles from './action-button.module.css'
import { focusField } from './focus.ts'

type Action = 'send' | 'stop' | 'revise' | 'connect' | 'add-key'

const LABELS: Record<Action, string> = {
  send: 'Send',
  stop: 'Stop',
  revise: 'Reject & Revise',
  connect: 'Connect to Studio to send',
  'add-key': 'Add an API key to send',
}

const hasContent = ({ input, attachments, planMentions }: ChatPanelState): boolean =>
  input.trim() !== '' || attachments.length > 0 || planMentions.length > 0

function actionOf(state: ChatPanelState, isStudioMissing: boolean): Action {
  if (isTurnInProgress(state)) return hasContent(state) ? 'send' : 'stop'
  if (isMutatingReview(state.review)) return state.input.trim() ? 'revise' : 'stop'
  if (isStudioMissing) return 'connect'
  return isApiKeyMissing(state) ? 'add-key' : 'send'
}

interface ActionButtonProps {
  panel: ChatController
  field: RefObject<HTMLElement | null>
  theme: Theme
  onSend: () => void
}

/** The composer's one button: it sends, stops, or answers the card that waits. */
export function ActionButton({ panel, field, theme, onSend }: ActionButtonProps) {
  const action = useStore(panel, (state) => actionOf(state, panel.isStudioMissing()))
  const isEmpty = useStore(panel, (state) => !hasContent(state))
  // While a card waits, its buttons are the main ones.
  const isQuiet = useStore(panel, ({ review }) => review !== undefined) && action === 'stop'
  const glows = useStore(panel, isTurnInProgress) && isEmpty && !isQuiet

  const act = ({ detail }: MouseEvent) => {
    const isSecondOfDoubleClick = detail === 2
    // The first click has changed the button's action, for example from Send to Stop.
    if (isSecondOfDoubleClick) return focusField(field)
    if (action === 'stop') void panel.stop()
    else if (action === 'revise') void panel.reject()
    else onSend()
    // The button means something else now, and the user goes on writing.
    focusField(field)
  }
  return (
    <StopButtonBeam theme={theme} active={glows}>
      <IconButton
        className={styles.action}
        kind={isQuiet ? 'secondary' : 'primary'}
        tooltipSide="top"
        label={LABELS[action]}
        spokenLabel={action === 'revise' ? 'Reject and revise' : undefined}
        data-action={action}
        data-glows={glows}
        disabled={isEmpty && action !== 'stop'}
        onClick={act}
      >
        {action === 'stop' ? <IconStop size={11} /> : <IconSend />}
      </IconButton>
    </StopButtonBeam>
  )
}
