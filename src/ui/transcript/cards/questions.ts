/*
 * Follows the agent's questions from the picking of options to the reading of the stored result.
 * Selections are never changed in place: `toggleSelection` returns a new list for one question,
 * and `buildAnswers` turns the whole record into answers in the order of the questions. The other
 * way round, `parseAskQuestionResultText` splits the result text into answers, `readAnswer` takes
 * each apart, and the transcript items join them to their questions by id.
 */
import type { AskedQuestion, QuestionAnswer } from '../../../shared/reviews.ts'

/** The chosen options of each question, under its id. */
export type Selections = Readonly<Record<string, readonly string[] | undefined>>

/** What the choice becomes when this option is picked. */
export function toggleSelection(current: readonly string[], optionId: string, allowMultiple: boolean): string[] {
  // Picking a chosen option again takes it back, even in a single choice. From ['a'], picking 'a'
  // gives [], and picking 'b' gives ['b'], or ['a', 'b'] when several are allowed.
  if (current.includes(optionId)) return allowMultiple ? current.filter((id) => id !== optionId) : []
  return allowMultiple ? [...current, optionId] : [optionId]
}

/**
 * Goes by chosen options alone; typed words are not looked at here.
 */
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
  // With three questions, the second as `afterId` and only the first open, this search finds
  // nothing past index 1 and the next one returns 0. Neither looks at the question itself, so -1
  // also comes back when it alone is open. An unknown `afterId` gives -1 here, and this search
  // then covers the whole list.
  const next = questions.findIndex((question, i) => i > after && isOpen(question))
  return next >= 0 ? next : questions.findIndex((question, i) => i < after && isOpen(question))
}

/**
 * Every question gets an entry, with an empty list of ids when nothing was chosen.
 */
export const buildAnswers = (
  questions: readonly AskedQuestion[],
  selections: Selections,
  freeform: Readonly<Record<string, string | undefined>>,
): QuestionAnswer[] =>
  questions.map(({ id }) => {
    // Blanks alone trim to an empty string, and spreading that adds no `freeformText` key.
    const freeformText = freeform[id]?.trim()
    return { questionId: id, selectedOptionIds: [...(selections[id] ?? [])], ...(freeformText && { freeformText }) }
  })

export type AskQuestionResult = { kind: 'skipped' } | { kind: 'answered'; answers: QuestionAnswer[] }

const ANSWERS_HEAD = 'User questions responses:'
/**
 * The id ends at the first colon and space, so later ones stay in the words: 'Question q1: a: b'
 * gives 'q1' and 'a: b'.
 */
const ANSWER_LINE = /^Question (.*?): (.*)$/

/** Reads the result that the questions tool gave back to the model. */
export function parseAskQuestionResultText(resultText: string): AskQuestionResult | undefined {
  const text = resultText.trim()
  if (text.startsWith('Questions skipped by the user')) return { kind: 'skipped' }
  if (!text.startsWith(ANSWERS_HEAD)) return undefined

  const said: { questionId: string; words: string }[] = []
  // The first piece is the rest of the heading's own line, so it is skipped.
  for (const line of text.slice(ANSWERS_HEAD.length).split('\n').slice(1)) {
    const [, questionId, words = ''] = ANSWER_LINE.exec(line) ?? []
    const last = said.at(-1)
    if (questionId !== undefined) said.push({ questionId, words })
    // An answer typed over several lines goes on until the next question.
    else if (last) last.words += `\n${line}`
  }
  // Empty lines after an answer were added to it as continuation, and would keep 'No answer
  // provided' from matching if they weren't cut first.
  const answers = said.map(({ questionId, words }) => ({ questionId, ...readAnswer(words.trimEnd()) }))
  return answers.length > 0 ? { kind: 'answered', answers } : undefined
}

const SELECTED = 'Selected option(s) '
const FREEFORM = ', freeform: '

function readAnswer(words: string): Omit<QuestionAnswer, 'questionId'> {
  if (words === 'No answer provided') return { selectedOptionIds: [] }
  // Words without the prefix are taken whole as typed text.
  if (!words.startsWith(SELECTED)) return { selectedOptionIds: [], freeformText: words }
  // 'Selected option(s) a, b, freeform: hi' gives the ids 'a' and 'b' and the text 'hi'. Without
  // the marker the ids run to the end, and no `freeformText` is set.
  const freeformAt = words.lastIndexOf(FREEFORM)
  const ids = words.slice(SELECTED.length, freeformAt < 0 ? undefined : freeformAt)
  return {
    selectedOptionIds: ids.split(', ').filter(Boolean),
    ...(freeformAt >= 0 && { freeformText: words.slice(freeformAt + FREEFORM.length) }),
  }
}

export interface AnsweredQuestion {
  questionPrompt: string
  selectedAnswers: string[]
}

/** The questions that got an answer, in the user's own terms. */
export const buildAskQuestionTranscriptItems = (
  questions: readonly AskedQuestion[],
  answers: readonly QuestionAnswer[],
): AnsweredQuestion[] =>
  answers.flatMap(({ questionId, selectedOptionIds, freeformText }) => {
    const question = questions.find(({ id }) => id === questionId)
    if (!question) return []
    const labels = selectedOptionIds.flatMap((id) => question.options.find((option) => option.id === id)?.label ?? [])
    // An answer with neither a known option nor typed words ends up empty here and is left out of
    // the items.
    const selectedAnswers = [...labels, freeformText?.trim() ?? ''].filter(Boolean)
    return selectedAnswers.length > 0 ? { questionPrompt: question.prompt, selectedAnswers } : []
  })

export function askQuestionTranscriptTitle(variant: AskQuestionResult['kind'], itemCount: number): string {
  if (variant === 'skipped') return 'Questions skipped'
  return itemCount === 1 ? 'Answer' : 'Answers'
}
