import { type ChangeEvent, memo, type RefObject, useRef } from 'react'
import type { Theme } from '../../base/appearance.ts'
import { permissionPolicyLabel } from '../../base/run-mode.ts'
import { useStore } from '../../base/store.ts'
import { ComposerBorderBeam } from '../../effects/glow/beams.tsx'
import type { ChatController } from '../panel/controller.ts'
import { ActionButton } from './action-button.tsx'
import { ComposerAttachmentStrip, PlanMentionStrip } from './attachment-strip.tsx'
import { addComposerFiles } from './attachments.ts'
import styles from './composer.module.css'
import { ContextMeter } from './context-meter.tsx'
import { focusField, useComposerFocus } from './focus.ts'
import { MessageField } from './message-field.tsx'
import { ModelMenu } from './model-menu.tsx'
import { PendingEditsBar } from './pending-edits-bar.tsx'
import { ComposerPlusMenu } from './plus-menu.tsx'
import { QueuedMessages } from './queued-messages.tsx'

interface ComposerProps {
  panel: ChatController
  field: RefObject<HTMLTextAreaElement | null>
  /** No chat was ever written. */
  firstRun: boolean
  theme: Theme
  onSend: () => void
  /** Moves the chat up (-1) or down (1). */
  onScrollPage: (direction: 1 | -1) => void
}

/** Where a message is put together and sent. */
export const Composer = memo(({ panel, field, firstRun, theme, onSend, onScrollPage }: ComposerProps) => {
  const files = useRef<HTMLInputElement>(null)
  useComposerFocus(panel, field)
  const runsEverything = useStore(panel, ({ allowAll }) => allowAll)
  const isCardWaiting = useStore(panel, ({ review }) => review !== undefined)

  function attach({ target }: ChangeEvent<HTMLInputElement>) {
    void addComposerFiles(panel, [...(target.files ?? [])])
    // Otherwise picking the same file again would not count as a change.
    target.value = ''
  }
  return (
    <ComposerBorderBeam theme={theme} warns={runsEverything} isDimmed={isCardWaiting}>
      <div className={styles.composer} data-warns={runsEverything}>
        <PendingEditsBar panel={panel} />
        <ComposerAttachmentStrip panel={panel} />
        <PlanMentionStrip panel={panel} />
        <QueuedMessages panel={panel} onEdit={() => focusField(field)} />
        <MessageField {...{ panel, field, firstRun, onSend, onScrollPage }} />
        <div className={styles.toolbar}>
          <ComposerPlusMenu panel={panel} field={field} onPickFiles={() => files.current?.click()} />
          <ModelMenu panel={panel} field={field} />
          <span
            className={styles.gap}
            data-policy={runsEverything ? permissionPolicyLabel('run-everything') : undefined}
          />
          <ContextMeter panel={panel} />
          <ActionButton panel={panel} field={field} theme={theme} onSend={onSend} />
        </div>
        <input
          ref={files}
          type="file"
          hidden
          multiple
          accept="image/png,image/jpeg,image/webp,image/gif"
          onChange={attach}
        />
      </div>
    </ComposerBorderBeam>
  )
})
