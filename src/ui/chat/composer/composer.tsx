import type { RefObject } from 'react'
import type { ChatPanel } from '../panel/controller.ts'
import { ActionButton } from './action-button.tsx'
import styles from './composer.module.css'
import { useComposerFocus } from './focus.ts'
import { MessageField } from './message-field.tsx'

interface ComposerProps {
  panel: ChatPanel
  field: RefObject<HTMLTextAreaElement | null>
  /** No chat was ever written. */
  firstRun: boolean
  onSend: () => void
}

/** Where a message is put together and sent. */
export function Composer({ panel, field, firstRun, onSend }: ComposerProps) {
  useComposerFocus(panel, field)
  return (
    <div className={styles.composer}>
      <MessageField {...{ panel, field, firstRun, onSend }} />
      <div className={styles.toolbar}>
        <span className={styles.gap} />
        <ActionButton panel={panel} onSend={onSend} />
      </div>
    </div>
  )
}
