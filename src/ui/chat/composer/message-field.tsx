import {
  type ChangeEvent,
  type ClipboardEvent,
  type KeyboardEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
} from 'react'
import { isComposing } from '../../base/keybindings.ts'
import { useStore } from '../../base/store.ts'
import { noteComposerKeystroke } from '../../transcript/review/typing-guard.ts'
import type { ChatController } from '../panel/controller.ts'
import { isMutatingReview } from '../panel/reviews.ts'
import { addComposerFiles, imageFilesOf } from './attachments.ts'
import styles from './message-field.module.css'
import { placeholderOf } from './placeholder.ts'
import { promptsOf, type RecallState, stepRecall } from './prompt-recall.ts'

export interface MessageFieldProps {
  panel: ChatController
  field: RefObject<HTMLTextAreaElement | null>
  /** No chat was ever written. */
  firstRun: boolean
  onSend: () => void
  onScrollPage: (direction: 1 | -1) => void
}

/** Where the user writes. It grows with the text. */
export function MessageField({ panel, field, firstRun, onSend, onScrollPage }: MessageFieldProps) {
  const input = useStore(panel, (state) => state.input)
  const placeholder = useStore(panel, (state) => placeholderOf(state, firstRun))
  const recalled = useRef<RecallState>(undefined)

  // A field that appears with a draft in it would have the caret before the text.
  useLayoutEffect(() => {
    const end = field.current?.value.length ?? 0
    field.current?.setSelectionRange(end, end)
  }, [field])

  // A prompt counts as recalled only while the field holds exactly its text.
  useLayoutEffect(() => {
    if (recalled.current?.input !== input) recalled.current = undefined
  }, [input])

  function write({ target }: ChangeEvent<HTMLTextAreaElement>) {
    // The user goes on with the unfinished message that an arrow key has brought back.
    if (recalled.current) panel.setUnfinished(panel.unfinished().filter((text) => text !== input))
    panel.setInput(target.value)
  }

  function recallPrompt(event: KeyboardEvent<HTMLTextAreaElement>, key: 'ArrowUp' | 'ArrowDown') {
    const { selectionStart, selectionEnd, value } = event.currentTarget
    const caret = { atStart: selectionEnd === 0, atEnd: selectionStart === value.length }
    const state = { recall: recalled.current?.recall, input: value, unfinished: panel.unfinished() }
    const step = stepRecall(key, state, promptsOf(panel.get().log), caret)
    if (!step) return
    event.preventDefault()
    recalled.current = step
    panel.setUnfinished(step.unfinished)
    panel.setInput(step.input)
  }

  function submit(event: KeyboardEvent) {
    const { review, input } = panel.get()
    if (isMutatingReview(review) && !input.trim()) return
    event.preventDefault()
    // Held since it has answered a dialog, the key was not meant for the message.
    if (event.repeat) return
    if (isMutatingReview(review)) void panel.reject()
    else onSend()
  }

  function press(event: KeyboardEvent<HTMLTextAreaElement>) {
    const { key, ctrlKey, metaKey, shiftKey, altKey } = event
    if (ctrlKey || metaKey) return
    if ((key === 'PageUp' || key === 'PageDown') && !shiftKey && !altKey) {
      event.preventDefault()
      return onScrollPage(key === 'PageUp' ? -1 : 1)
    }
    if (key !== 'Escape') noteComposerKeystroke()
    // The card with the questions has its own keys, and notes to it may take several lines.
    if (panel.get().review?.review.kind === 'questions' || shiftKey || isComposing(event.nativeEvent)) return
    if (key === 'Enter') submit(event)
    else if ((key === 'ArrowUp' || key === 'ArrowDown') && !altKey) recallPrompt(event, key)
  }

  function paste(event: ClipboardEvent) {
    const images = imageFilesOf(event.clipboardData.files)
    if (images.length === 0) return
    event.preventDefault()
    void addComposerFiles(panel, images)
  }

  return (
    <textarea
      ref={field}
      className={styles.field}
      rows={1}
      aria-label="Message"
      placeholder={placeholder}
      value={input}
      onChange={write}
      onKeyDown={press}
      onPaste={paste}
    />
  )
}
