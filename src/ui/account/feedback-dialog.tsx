/*
 * Collects a rating and a note, sends them and then thanks the user. FeedbackForm moves from
 * writing to sending, then to sent, or back to writing with an error while the rating and note
 * stay in place. It hands the trimmed input to submit, which adds the transcript if a chat is
 * included and turns every failure into a text to show. Once sent, Thanks takes the place of the
 * form and closes the dialog after a short delay.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react'
import { DISCORD_INVITE_URL } from '../../shared/build-settings.ts'
import type { FeedbackSubmission } from '../../shared/stack.ts'
import { openDiscord } from '../base/account.ts'
import { stackBridge, stackFn, tesselyn } from '../base/bridges.ts'
import type { FeedbackRequest } from '../base/feedback-event.ts'
import { IconCheck, IconDiscord, IconThumbDown, IconThumbUp } from '../base/icons.tsx'
import { shortcutHint } from '../base/keybindings.ts'
import { useStackInfo } from '../base/stack-info.ts'
import { Button, IconButton } from '../controls/button.tsx'
import { Dialog } from '../controls/dialog.tsx'
import { TextArea } from '../controls/field.tsx'
import { Note } from '../controls/note.tsx'
import { Switch } from '../controls/switch.tsx'
import { Tooltip } from '../controls/tooltip.tsx'
import styles from './feedback-dialog.module.css'
import { feedbackTranscript } from './feedback-transcript.ts'

const MAX_LEN = 4000
/**
 * The counter appears above 3600 characters: a note of 3601 shows "3601 / 4000".
 */
const COUNTER_FROM_LEN = MAX_LEN - 400
const THANKS_MS = 1100
const SEND_FAILED = 'Could not send. Try again in a moment.'

const THUMBS = [
  { value: 'up', label: 'Good', Icon: IconThumbUp },
  { value: 'down', label: 'Not good', Icon: IconThumbDown },
] as const

interface FeedbackDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  request: FeedbackRequest
}

export const FeedbackDialog = ({ open, onOpenChange, request }: FeedbackDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange} title="Send feedback">
    <FeedbackForm request={request} onClose={() => onOpenChange(false)} />
  </Dialog>
)

/** Returns the error text, or undefined when the feedback has arrived. */
async function submit(feedback: Omit<FeedbackSubmission, 'transcript'>, chatId?: string): Promise<string | undefined> {
  // Looked up on each submission. Without this function nothing is sent, and the returned text
  // appears as the error of the note.
  const submitFeedback = stackFn(stackBridge(), 'submitFeedback')
  if (!submitFeedback) return 'Restart Orvane to finish updating.'
  try {
    // Read inside the try, so if the chat cannot be loaded, the feedback is not sent without it:
    // the user sees SEND_FAILED and can try again.
    const chat = chatId ? await tesselyn().getChat(chatId) : undefined
    // With no chat, or one that leaves no entries, the transcript is an empty string, which is
    // sent as null.
    const answer = await submitFeedback({ ...feedback, transcript: feedbackTranscript(chat?.messages ?? []) || null })
    // An empty message also falls back to SEND_FAILED. The caller takes any falsy result as
    // success, so a failure must never come back as an empty text.
    return answer.ok ? undefined : answer.message || SEND_FAILED
  } catch (cause) {
    console.warn('[feedback] not sent', cause)
    return SEND_FAILED
  }
}

function FeedbackForm({ request, onClose }: { request: FeedbackRequest; onClose: () => void }) {
  // The request only sets the first value. After that the rating belongs to the form, and pressing
  // the active thumb again sets it back to null.
  const [rating, setRating] = useState(request.rating ?? null)
  const [note, setNote] = useState('')
  // Off at first, so a chat goes along only after the user has turned the switch on.
  const [includesChat, setIncludesChat] = useState(false)
  const [phase, setPhase] = useState<'writing' | 'sending' | 'sent'>('writing')
  const [error, setError] = useState<string>()
  const isLocal = useStackInfo()?.mode === 'local'
  const isSending = phase === 'sending'
  // A rating alone or a note alone is enough. A note of nothing but spaces counts as empty.
  const isEmpty = !rating && !note.trim()

  async function send() {
    // The keyboard shortcut calls send without passing through the button, so the button's
    // conditions have to be checked here too. The isSending check keeps a repeated shortcut from
    // sending twice.
    if (isEmpty || isSending || isLocal) return
    setPhase('sending')
    setError(undefined)
    const feedback = { rating, message: note.trim(), model: request.modelId ?? null }
    const failure = await submit(feedback, includesChat ? request.chatId : undefined)
    setError(failure)
    setPhase(failure ? 'writing' : 'sent')
  }
  const sendByKey = ({ key, metaKey, ctrlKey }: KeyboardEvent) => {
    if (key === 'Enter' && (metaKey || ctrlKey)) void send()
  }

  if (phase === 'sent') return <Thanks onDone={onClose} />
  return (
    <div className={styles.form}>
      {isLocal && <Note>This copy of Orvane runs without an account, so it cannot send feedback.</Note>}
      <TextArea
        className={styles.note}
        aria-label="Feedback"
        placeholder={rating === 'down' ? 'What went wrong?' : 'What should we know?'}
        rows={5}
        maxLength={MAX_LEN}
        readOnly={isSending}
        error={error}
        hint={note.length > COUNTER_FROM_LEN ? `${note.length} / ${MAX_LEN}` : undefined}
        value={note}
        onChange={(event) => setNote(event.target.value)}
        onKeyDown={sendByKey}
      />
      <div className={styles.controls}>
        <fieldset className={styles.thumbs} aria-label="Rating">
          {THUMBS.map(({ value, label, Icon }) => (
            <IconButton
              key={value}
              label={label}
              aria-pressed={rating === value}
              onClick={() => setRating(rating === value ? null : value)}
            >
              <Icon />
            </IconButton>
          ))}
        </fieldset>
        {request.chatId && (
          <label className={styles.include}>
            <Switch checked={includesChat} onChange={setIncludesChat} disabled={isSending} />
            Include chat
          </label>
        )}
        <div className={styles.buttons}>
          <Button disabled={isSending} onClick={onClose}>
            Cancel
          </Button>
          <Tooltip label="Send" shortcut={shortcutHint('⌘↵')}>
            <Button kind="primary" busy={isSending} disabled={isEmpty || isLocal} onClick={send}>
              {isSending ? 'Sending…' : 'Send'}
            </Button>
          </Tooltip>
        </div>
      </div>
      {DISCORD_INVITE_URL && (
        <div className={styles.community}>
          <Note>Send your ideas, bugs, or chat with us</Note>
          <Button size="small" icon={<IconDiscord />} onClick={openDiscord}>
            Open Discord
          </Button>
        </div>
      )}
    </div>
  )
}

function Thanks({ onDone }: { onDone: () => void }) {
  // Calls the latest onDone without making it a dependency. FeedbackForm gets a new onClose
  // whenever its parent renders, and as a dependency that would restart the timer.
  const finish = useEffectEvent(onDone)
  useEffect(() => {
    const timer = setTimeout(() => finish(), THANKS_MS)
    // If the message goes away before THANKS_MS has passed, the pending call is cancelled and
    // cannot close a dialog that was opened since.
    return () => clearTimeout(timer)
  }, [])
  return (
    <p className={styles.thanks} role="status">
      <IconCheck size={20} />
      Thank you for the feedback!
    </p>
  )
}
