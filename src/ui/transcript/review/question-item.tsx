/*
 * Draws one question as a list item: a button for each option and a last row with a text field for
 * an answer in the user's own words. It keeps no answer itself. Selection, typed text and the
 * focused row come in as props, and clicks, typing and Enter go out through the callbacks, so what
 * is shown changes once the caller passes new props.
 */
import { type KeyboardEvent, useId, useRef } from 'react'
import { FREEFORM_OPTION_ID } from '../../../shared/questions.ts'
import type { AskedQuestion } from '../../../shared/reviews.ts'
import { isComposing } from '../../base/keybindings.ts'
import { letterOf } from './answer-sheet.ts'
import styles from './question-item.module.css'

interface QuestionItemProps {
  /** Counted from 1. */
  number: number
  question: AskedQuestion
  /**
   * Ids of the chosen options, with `FREEFORM_OPTION_ID` standing for the field.
   */
  selection: readonly string[]
  /** The text of the "Other" answer. */
  typed: string
  /** The row that the arrow keys have reached, or -1. */
  focusedRow: number
  isActive: boolean
  disabled: boolean
  onActivate: () => void
  onPick: (optionId: string) => void
  onFocusOther: () => void
  onType: (text: string) => void
  onEnterOther: () => void
}

/** A question with its options and, below them, a field for an answer of one's own. */
export function QuestionItem({ number, question, selection, typed, focusedRow, ...props }: QuestionItemProps) {
  const { isActive, disabled, onActivate, onPick, onFocusOther, onType, onEnterOther } = props
  const promptId = useId()
  // Ties the row's label to the text field. Without it, the label would belong to the first
  // control inside it, the letter button, and a click beside the field would press that instead.
  const fieldId = useId()
  const field = useRef<HTMLTextAreaElement>(null)
  const { prompt, options } = question
  // The field's row follows the options: with two options they are rows 0 and 1, and the field is
  // row 2. `focusedRow` counts the same way.
  const otherRow = options.length
  const stateOf = (row: number, optionId: string) => ({
    className: styles.row,
    'data-selected': selection.includes(optionId),
    'data-focused': row === focusedRow,
  })

  function pressInField(event: KeyboardEvent) {
    // Shift+Enter goes on to the field as a line break, and an Enter that confirms a composed
    // character is left to the input method.
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event.nativeEvent)) return
    // Otherwise the field would also take this Enter as a new line.
    event.preventDefault()
    onEnterOther()
  }

  // `onClickCapture` runs on the way down to the pressed element, so `onActivate` comes before the
  // `onPick` of an option.
  return (
    <li
      className={styles.question}
      aria-labelledby={promptId}
      data-active={isActive}
      data-answered={selection.length > 0}
      tabIndex={-1}
      onClickCapture={onActivate}
    >
      <p id={promptId} className={styles.prompt}>
        <span>{number}.</span> {prompt}
      </p>
      {options.map(({ id, label }, row) => (
        <button
          key={id}
          type="button"
          {...stateOf(row, id)}
          aria-pressed={selection.includes(id)}
          disabled={disabled}
          onClick={() => onPick(id)}
        >
          <span className={styles.letter}>{letterOf(row)}</span>
          <span className={styles.label}>{label}</span>
        </button>
      ))}
      <label htmlFor={fieldId} {...stateOf(otherRow, FREEFORM_OPTION_ID)}>
        <button
          type="button"
          className={styles.letter}
          aria-label="Other"
          aria-pressed={selection.includes(FREEFORM_OPTION_ID)}
          disabled={disabled}
          onClick={() => {
            onPick(FREEFORM_OPTION_ID)
            // `selection` is still the one from before this press. The field thus gets the focus
            // when "Other" is being chosen, and not when it was chosen already.
            if (!selection.includes(FREEFORM_OPTION_ID)) field.current?.focus()
          }}
        >
          {letterOf(otherRow)}
        </button>
        <textarea
          ref={field}
          id={fieldId}
          rows={1}
          placeholder="Other..."
          value={typed}
          disabled={disabled}
          onFocus={() => {
            // Tab can reach the field without a click. A click into it calls `onActivate` from the
            // list item as well, so the callback must bear being called twice.
            onActivate()
            onFocusOther()
          }}
          onChange={({ target }) => onType(target.value)}
          onKeyDown={pressInField}
        />
      </label>
    </li>
  )
}
