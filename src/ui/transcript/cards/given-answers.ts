/*
 * Joins answers with the questions they belong to and words the title of their card. The answers
 * set the order, and one with nothing to show is dropped, so there can be fewer items than
 * questions.
 */
import { FURTHER_DETAILS_ID, type ParsedAskQuestionResult } from '../../../shared/questions.ts'
import type { AskedQuestion, AskQuestionAnswer } from '../../../shared/reviews.ts'

export interface AskQuestionTranscriptItem {
  questionPrompt: string
  selectedAnswers: string[]
}

/** The questions that got an answer, in the user's own terms. */
export const buildAskQuestionTranscriptItems = (
  questions: readonly AskedQuestion[],
  answers: readonly AskQuestionAnswer[],
): AskQuestionTranscriptItem[] =>
  answers.flatMap(({ questionId, selectedOptionIds, freeformText }) => {
    const question = questions.find(({ id }) => id === questionId)
    // Further details belong to no asked question, so they have to be caught before answers
    // without a question are dropped below.
    if (!question && questionId === FURTHER_DETAILS_ID && freeformText) {
      return { questionPrompt: 'Further details', selectedAnswers: [freeformText] }
    }
    if (!question) return []
    // An option id that the question doesn't have adds no label, as flatMap flattens the empty
    // array away.
    const labels = selectedOptionIds.flatMap((id) => question.options.find((option) => option.id === id)?.label ?? [])
    const selectedAnswers = [...labels, freeformText?.trim() ?? ''].filter(Boolean)
    return selectedAnswers.length > 0 ? { questionPrompt: question.prompt, selectedAnswers } : []
  })

export function askQuestionTranscriptTitle(variant: ParsedAskQuestionResult['kind'], itemCount: number): string {
  if (variant === 'skipped') return 'Questions skipped'
  return itemCount === 1 ? 'Answer' : 'Answers'
}
