/*
 * Shows the agent's questions as one card that is answered by mouse or by key. The answers live
 * with the parent: a handler builds the next sheet with the helpers of answer-sheet.ts and hands
 * it up through onAnswer, and it comes back as the answers prop. Only the collapsed state and the
 * lock on sending are kept here. Keys go through actionOf, which looks up what a key means without
 * doing it, so that the card can claim a key even while it is busy. Continue and Skip both pass
 * through useSubmitting.
 */
import { useEffect, useRef, useState } from 'react'
import { FREEFORM_OPTION_ID } from '../../../shared/questions.ts'
import type { AskedQuestion, ReviewOf } from '../../../shared/reviews.ts'
import { IconChevron, IconQuestions } from '../../base/icons.tsx'
import { shortcutKey } from '../../base/keybindings.ts'
import { Button, IconButton } from '../../controls/button.tsx'
import { KeyHint } from '../../controls/key-cap.tsx'
import {
  type AnswerSheet,
  allAnswered,
  letterOf,
  withActive,
  withOther,
  withOtherEntered,
  withPick,
  withRowStep,
} from './answer-sheet.ts'
import { useCardKeys } from './card-keys.ts'
import { QuestionItem } from './question-item.tsx'
import styles from './questions-review.module.css'
import { composerTypingGuardActive } from './typing-guard.ts'

interface QuestionsReviewProps {
  review: ReviewOf<'questions'>
  disabled: boolean
  /** The chat is the one on screen. */
  panelActive: boolean
  /** The answers so far. */
  answers: AnswerSheet
  /**
   * Takes a change rather than a finished sheet, so a handler that reads `now` builds on the
   * latest answers and not on those of its render.
   */
  onAnswer: (changed: (answers: AnswerSheet) => AnswerSheet) => void
  onContinue: () => void
  onSkip: () => void
}

/** Questions that the agent needs answered before it goes on. */
export function QuestionsReview(props: QuestionsReviewProps) {
  const { review, disabled, panelActive, answers, onAnswer, onContinue, onSkip } = props
  const { questions } = review
  const card = useRef<HTMLElement>(null)
  const list = useRef<HTMLOListElement>(null)
  const [collapsed, setCollapsed] = useState(false)
  const { submit, busy } = useSubmitting(disabled)
  const { active, selections, typed } = answers
  const canContinue = allAnswered(questions, selections) && !busy

  // Runs when the chat comes on screen, not on each render, so the card takes the focus once and
  // does not pull it back later.
  useEffect(() => {
    if (panelActive && !isWriting()) card.current?.focus({ preventScroll: true })
  }, [panelActive])

  // Relies on the list items standing in the order of the questions. Collapsing removes the list,
  // so `collapsed` is a dependency too: after expanding, the new list is scrolled to the active
  // question again.
  useEffect(() => {
    const question = list.current?.children[active]
    if (!collapsed && question instanceof HTMLElement) {
      list.current?.scrollTo({ top: question.offsetTop, behavior: 'smooth' })
    }
  }, [active, collapsed])

  const goOn = () => submit(onContinue)
  const skip = () => submit(onSkip)

  const questionElement = (index: number) => list.current?.children[index] as HTMLElement | undefined
  const typeOther = (index: number) => questionElement(index)?.querySelector('textarea')?.focus()

  // Tab and the stepper pass active - 1 or active + 1 unchecked, so from the first question the
  // index can be -1. The focus therefore follows `moved.active`, which withActive settled, and not
  // `index`. It does not scroll, because the effect above does that smoothly.
  function moveTo(index: number) {
    const moved = withActive(answers, index, questions.length)
    onAnswer(() => moved)
    questionElement(moved.active)?.focus({ preventScroll: true })
  }

  function stepRow(step: 1 | -1, rowCount: number) {
    // The sheet is worked out before it is handed up, because the new focusedRow is needed at once
    // to find the button. This counts on the row buttons being the first ones in the question, in
    // row order.
    const stepped = withRowStep(answers, step, rowCount)
    onAnswer(() => stepped)
    questionElement(active)?.querySelectorAll('button')[stepped.focusedRow]?.focus()
  }

  /** By key, the row after the options is "Other". */
  function pickRow(question: AskedQuestion, row: number, focusedRow: number) {
    // Undefined for the row after the last option: with two options, row 2 is "Other", which is
    // picked under FREEFORM_OPTION_ID.
    const option = question.options[row]
    onAnswer((now) => withPick({ ...now, focusedRow }, questions, question, option?.id ?? FREEFORM_OPTION_ID))
    // Later, or the key that was pressed would be written into the field.
    if (!option) setTimeout(typeOther, 0, active)
  }

  /** What a key does on this card; undefined for a key that is meant for something else. */
  function actionOf(event: KeyboardEvent): (() => void) | undefined {
    const { key, target, shiftKey, metaKey, ctrlKey, altKey } = event
    const question = questions[active]
    const isTyped = target instanceof HTMLTextAreaElement || composerTypingGuardActive()
    // Shift is left out of the test because Shift+Tab goes back. With the other modifiers a key
    // stays free for the shortcuts of the app or the system.
    if (!question || collapsed || !panelActive || isTyped || metaKey || ctrlKey || altKey) return undefined
    const rowCount = question.options.length + 1
    switch (key) {
      case 'Tab':
        return () => moveTo(active + (shiftKey ? -1 : 1))
      case 'ArrowDown':
      case 'ArrowRight':
        return () => stepRow(1, rowCount)
      case 'ArrowUp':
      case 'ArrowLeft':
        return () => stepRow(-1, rowCount)
      case ' ': {
        // focusedRow is -1 while no row is focused, and Space then picks the first option.
        const row = Math.max(0, answers.focusedRow)
        return () => pickRow(question, row, row)
      }
      case 'Enter':
        // Returns an action even when the answers are incomplete, so Enter is still claimed by the
        // card and simply does nothing.
        return () => canContinue && goOn()
      case 'Escape':
        return skip
      default: {
        const letter = shortcutKey(event)
        // Turns a letter into a row by its distance from the first letter. If that is "A", then
        // "b" gives 1. Key names longer than one character give -1, and the range check below
        // drops those as well as letters past "Other".
        const row = letter.length === 1 ? letter.toUpperCase().charCodeAt(0) - letterOf(0).charCodeAt(0) : -1
        return row >= 0 && row < rowCount ? () => pickRow(question, row, -1) : undefined
      }
    }
  }
  useCardKeys(card, (event) => {
    const act = actionOf(event)
    // Without the focus, the card would lose it to the composer with this change, and the next key as well.
    if (act && document.activeElement === document.body) card.current?.focus({ preventScroll: true })
    // A card that takes no answer yet keeps its keys all the same, or they would write into the composer.
    if (!busy) act?.()
    return act !== undefined
  })

  // `selections` still holds the answers of this render, so the check for completeness reads the
  // sheet just built. When this was the last open question, the answers are sent without a press
  // on Continue.
  function enterOther(question: AskedQuestion) {
    const entered = withOtherEntered(answers, questions, question)
    onAnswer(() => entered)
    card.current?.focus({ preventScroll: true })
    if (allAnswered(questions, entered.selections)) goOn()
  }

  // Focuses the card because the element that had the focus may vanish with the list, and the keys
  // would then no longer start from the card.
  function collapse(next: boolean) {
    setCollapsed(next)
    card.current?.focus({ preventScroll: true })
  }

  // A missing entry and an empty selection both count as unanswered.
  const answered = questions.filter(({ id }) => selections[id]?.length).length
  return (
    <section ref={card} className={styles.card} aria-label="Questions" tabIndex={-1} data-shrinks={!collapsed}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button in it does the same for the keyboard. */}
      <header className={styles.head} onClick={collapsed ? () => collapse(false) : undefined}>
        <IconQuestions />
        <h3 className={styles.title}>Questions</h3>
        {collapsed ? (
          <span className={styles.place}>
            {answered} of {questions.length} answered
          </span>
        ) : (
          <Stepper active={active} count={questions.length} disabled={busy} onMove={moveTo} />
        )}
        <IconButton
          label={collapsed ? 'Expand questions' : 'Minimize questions'}
          size="small"
          onClick={() => collapse(!collapsed)}
        >
          {collapsed ? '▾' : '─'}
        </IconButton>
      </header>
      {!collapsed && (
        <>
          <ol ref={list} className={styles.list}>
            {questions.map((question, index) => (
              <QuestionItem
                key={question.id}
                number={index + 1}
                question={question}
                selection={selections[question.id] ?? []}
                typed={typed[question.id] ?? ''}
                focusedRow={index === active ? answers.focusedRow : -1}
                isActive={index === active}
                disabled={busy}
                onActivate={() => onAnswer((now) => withActive(now, index, questions.length))}
                onPick={(optionId) => busy || onAnswer((now) => withPick(now, questions, question, optionId))}
                onFocusOther={() => busy || onAnswer((now) => withOther(now, questions, question))}
                onType={(text) => onAnswer((now) => ({ ...now, typed: { ...now.typed, [question.id]: text } }))}
                onEnterOther={() => enterOther(question)}
              />
            ))}
          </ol>
          <footer className={styles.footer}>
            <Button kind="ghost" disabled={busy} onClick={skip}>
              Skip
              <KeyHint hint="Esc" />
            </Button>
            <Button kind="primary" disabled={!canContinue} onClick={goOn}>
              Continue
              <KeyHint hint="↵" onAccent />
            </Button>
          </footer>
        </>
      )}
    </section>
  )
}

/** A user who stops to think in the middle of a text goes on writing, and those keys must not answer the questions. */
function isWriting(): boolean {
  // An empty field does not count as writing, so the card may take the focus from it once the
  // typing guard has run out.
  const field = document.activeElement
  const isField = field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement
  return composerTypingGuardActive() || (isField && field.value !== '')
}

/** Sends one answer at a time. If the card is still there after that, the user can answer again. */
function useSubmitting(disabled: boolean) {
  const [submitting, setSubmitting] = useState(false)
  const [wasDisabled, setWasDisabled] = useState(disabled)
  // Adjusts state while rendering, so no frame shows the old lock. The lock opens only when
  // `disabled` falls from true to false: a press sets submitting, the parent disables the card,
  // and enabling it again clears submitting.
  if (wasDisabled !== disabled) {
    setWasDisabled(disabled)
    if (!disabled) setSubmitting(false)
  }
  const busy = disabled || submitting
  return {
    busy,
    submit(send: () => void) {
      if (busy) return
      setSubmitting(true)
      send()
    },
  }
}

interface StepperProps {
  active: number
  count: number
  disabled: boolean
  onMove: (index: number) => void
}

/**
 * `active` counts from 0, so index 1 of 3 reads "2 of 3". With fewer than two questions there is
 * nowhere to go and both buttons are off.
 */
const Stepper = ({ active, count, disabled, onMove }: StepperProps) => (
  <div className={styles.stepper}>
    <IconButton
      label="Previous question"
      size="small"
      disabled={disabled || count < 2}
      onClick={() => onMove(active - 1)}
    >
      <IconChevron size={14} className={styles.back} />
    </IconButton>
    <span className={styles.place}>
      {active + 1} of {count}
    </span>
    <IconButton label="Next question" size="small" disabled={disabled || count < 2} onClick={() => onMove(active + 1)}>
      <IconChevron size={14} />
    </IconButton>
  </div>
)
