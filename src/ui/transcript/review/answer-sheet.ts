import { FREEFORM_OPTION_ID } from '../../../shared/questions.ts'
import type { AskedQuestion, AskQuestionAnswer } from '../../../shared/reviews.ts'
import type { QuestionAnswers } from '../../base/chat-memory.ts'

type Selections = QuestionAnswers['selections']

/** What the choice becomes when this option is picked. */
export function toggleSelection(current: readonly string[], optionId: string, allowMultiple: boolean): string[] {
  if (current.includes(optionId)) return allowMultiple ? current.filter((id) => id !== optionId) : []
  return allowMultiple ? [...current, optionId] : [optionId]
}

const isAnswered = ({ id }: AskedQuestion, selections: Selections) => (selections[id]?.length ?? 0) > 0

export const allAnswered = (questions: readonly AskedQuestion[], selections: Selections): boolean =>
  questions.every((question) => isAnswered(question, selections))

/** The next open question after this one, from the start again when none follows; -1 when all are answered. */
export function nextUnansweredIndex(
  questions: readonly AskedQuestion[],
  afterId: string,
  selections: Selections,
): number {
  const isOpen = (question: AskedQuestion) => !isAnswered(question, selections)
  const after = questions.findIndex(({ id }) => id === afterId)
  const next = questions.findIndex((question, i) => i > after && isOpen(question))
  return next >= 0 ? next : questions.findIndex((question, i) => i < after && isOpen(question))
}

export const buildAnswers = (
  questions: readonly AskedQuestion[],
  { selections, typed }: QuestionAnswers,
): AskQuestionAnswer[] =>
  questions.map(({ id }) => {
    const freeformText = typed[id]?.trim()
    return { questionId: id, selectedOptionIds: [...(selections[id] ?? [])], ...(freeformText && { freeformText }) }
  })

/** The user's answers so far, and the row that the arrow keys have reached. */
export interface AnswerSheet extends QuestionAnswers {
  /** The index of the question that is being answered. */
  active: number
  /** The row that the arrow keys have reached: an option or, after the last one, "Other"; -1 for none. */
  focusedRow: number
}

export const EMPTY_SHEET: AnswerSheet = { selections: {}, typed: {}, active: 0, focusedRow: -1 }

const wrap = (index: number, count: number) => (index + count) % count

export const withActive = (sheet: AnswerSheet, index: number, questionCount: number): AnswerSheet => ({
  ...sheet,
  active: wrap(index, questionCount),
  focusedRow: -1,
})

const goOnAfter = (sheet: AnswerSheet, questions: readonly AskedQuestion[], questionId: string): AnswerSheet => {
  const next = nextUnansweredIndex(questions, questionId, sheet.selections)
  return next < 0 ? sheet : withActive(sheet, next, questions.length)
}

/** The option is picked, or let go. The one answer to a question leads on to the next open one. */
export function withPick(
  sheet: AnswerSheet,
  questions: readonly AskedQuestion[],
  { id, allowMultiple }: AskedQuestion,
  optionId: string,
): AnswerSheet {
  const selection = toggleSelection(sheet.selections[id] ?? [], optionId, allowMultiple)
  const picked = { ...sheet, selections: { ...sheet.selections, [id]: selection } }
  const isFinal = !allowMultiple && selection.length > 0 && optionId !== FREEFORM_OPTION_ID
  return isFinal && !allAnswered(questions, picked.selections) ? goOnAfter(picked, questions, id) : picked
}

const isOtherPicked = ({ selections }: AnswerSheet, { id }: AskedQuestion) =>
  selections[id]?.includes(FREEFORM_OPTION_ID) === true

/** "Other" is chosen, whether it was before or not. */
export const withOther = (sheet: AnswerSheet, questions: readonly AskedQuestion[], question: AskedQuestion) =>
  isOtherPicked(sheet, question) ? sheet : withPick(sheet, questions, question, FREEFORM_OPTION_ID)

/** A typed answer is finished. */
export const withOtherEntered = (sheet: AnswerSheet, questions: readonly AskedQuestion[], question: AskedQuestion) =>
  goOnAfter(withOther(sheet, questions, question), questions, question.id)

export function withRowStep(sheet: AnswerSheet, step: 1 | -1, rowCount: number): AnswerSheet {
  const { focusedRow } = sheet
  return { ...sheet, focusedRow: focusedRow < 0 ? 0 : wrap(focusedRow + step, rowCount) }
}

export const letterOf = (row: number): string => String.fromCharCode(65 + row)
