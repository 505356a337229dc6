import { type Outcome, refuse } from './outcome.ts'
import { fieldsOf, isRecord, listOf, trimmedText } from './outside-data.ts'
import type { AskedQuestion, AskQuestionAnswer } from './reviews.ts'

/** Stands for the typed "Other" answer; no question may offer it as an option of its own. */
export const FREEFORM_OPTION_ID = '__freeform_other__'

/** Under this id the user's answers also hold what was written in the field below the questions. */
export const FURTHER_DETAILS_ID = 'further details'

const SKIPPED = 'Questions skipped by the user'
export const ASK_QUESTION_SKIP_MESSAGE = `${SKIPPED}, continue with the information you already have`

export interface AskQuestionInput {
  title?: string
  questions: AskedQuestion[]
}

const isNamed = (value: unknown): value is string => trimmedText(value) !== ''

export function parseAskQuestionInput(input: unknown): Outcome<{ value: AskQuestionInput }> {
  const given = fieldsOf(input)
  if (!Array.isArray(given.questions) || given.questions.length === 0) {
    return refuse('questions must be a non-empty array')
  }
  const questions: AskedQuestion[] = []
  for (const raw of given.questions) {
    const question = parseQuestion(raw)
    if (!question.ok) return question
    questions.push(question.value)
  }
  const title = trimmedText(given.title)
  return { ok: true, value: { ...(title && { title }), questions } }
}

function parseQuestion(raw: unknown): Outcome<{ value: AskedQuestion }> {
  if (!isRecord(raw)) return refuse('each question must be an object')
  const { id, prompt } = raw
  if (!isNamed(id)) return refuse('each question needs a non-empty id')
  const refuseQuestion = (complaint: string) => refuse(`question "${id}" ${complaint}`)

  if (!isNamed(prompt)) return refuseQuestion('needs a non-empty prompt')
  if (!Array.isArray(raw.options) || raw.options.length < 2) return refuseQuestion('needs at least 2 options')
  const options: AskedQuestion['options'] = []
  for (const option of raw.options) {
    if (!isRecord(option)) return refuseQuestion('has an invalid option')
    const { id: optionId, label } = option
    if (!isNamed(optionId)) return refuseQuestion('has an option without an id')
    if (!isNamed(label)) return refuseQuestion(`option "${optionId}" needs a label`)
    if (optionId === FREEFORM_OPTION_ID) return refuseQuestion('must not include the reserved Other option id')
    options.push({ id: optionId, label })
  }
  return {
    ok: true,
    value: { id, prompt, options, allowMultiple: raw.allow_multiple === true || raw.allowMultiple === true },
  }
}

/** The user's answers that a call carries; undefined when it was never answered. */
export function parseAnswersFromInput(input: unknown): AskQuestionAnswer[] | undefined {
  if (!isRecord(input) || !Array.isArray(input.answers)) return undefined
  return input.answers.filter(isRecord).flatMap(({ questionId, selectedOptionIds, freeformText }) => {
    if (typeof questionId !== 'string') return []
    return {
      questionId,
      selectedOptionIds: listOf(selectedOptionIds).filter((id) => typeof id === 'string'),
      ...(typeof freeformText === 'string' && { freeformText }),
    }
  })
}

const ANSWERS_HEAD = 'User questions responses:'
const NO_ANSWER = 'No answer provided'
const SELECTED = 'Selected option(s) '
const FREEFORM = ', freeform: '

/** The result of the questions tool, as the model reads it. */
export function formatAskQuestionResult(answers: AskQuestionAnswer[]): string {
  const lines = answers.map(({ questionId, selectedOptionIds, freeformText }) => {
    const ids = selectedOptionIds.filter((id) => id !== FREEFORM_OPTION_ID).join(', ')
    const said = [ids && `${SELECTED}${ids}`, trimmedText(freeformText)]
    const text = said[0] && said[1] ? `${said[0]}${FREEFORM}${said[1]}` : said[0] || said[1] || NO_ANSWER
    return `Question ${questionId}: ${text}`
  })
  return [ANSWERS_HEAD, ...lines].join('\n')
}

export type ParsedAskQuestionResult = { kind: 'skipped' } | { kind: 'answered'; answers: AskQuestionAnswer[] }

const ANSWER_LINE = /^Question (.*?): (.*)$/

/** Parses a result of the questions tool; undefined for any other text. */
export function parseAskQuestionResultText(resultText: string): ParsedAskQuestionResult | undefined {
  const text = resultText.trim()
  if (text.startsWith(SKIPPED)) return { kind: 'skipped' }
  if (!text.startsWith(ANSWERS_HEAD)) return undefined

  const said: { questionId: string; words: string }[] = []
  for (const line of text.slice(ANSWERS_HEAD.length).split('\n').slice(1)) {
    const [, questionId, words = ''] = ANSWER_LINE.exec(line) ?? []
    const last = said.at(-1)
    if (questionId !== undefined) said.push({ questionId, words })
    // An answer typed over several lines goes on until the next question.
    else if (last) last.words += `\n${line}`
  }
  const answers = said.map(({ questionId, words }) => ({ questionId, ...readAnswer(words.trimEnd()) }))
  return answers.length > 0 ? { kind: 'answered', answers } : undefined
}

function readAnswer(words: string): Omit<AskQuestionAnswer, 'questionId'> {
  if (words === NO_ANSWER) return { selectedOptionIds: [] }
  if (!words.startsWith(SELECTED)) return { selectedOptionIds: [], freeformText: words }
  const freeformAt = words.lastIndexOf(FREEFORM)
  const ids = words.slice(SELECTED.length, freeformAt < 0 ? undefined : freeformAt)
  return {
    selectedOptionIds: ids.split(', ').filter(Boolean),
    ...(freeformAt >= 0 && { freeformText: words.slice(freeformAt + FREEFORM.length) }),
  }
}
