/*
 * Turns the stored input and result text of a question call into a card of prompts and answers.
 * The input gives the wording, the result text gives ids and typed words, and the two are joined
 * by question id. When the result text can't be read, no card is drawn.
 */
import { parseAskQuestionInput, parseAskQuestionResultText } from '../../../shared/questions.ts'
import { IconQuestions } from '../../base/icons.tsx'
import styles from './answers-card.module.css'
import {
  type AskQuestionTranscriptItem,
  askQuestionTranscriptTitle,
  buildAskQuestionTranscriptItems,
} from './given-answers.ts'

interface AskQuestionAnswersCardProps {
  /** What the agent asked. */
  toolInput?: unknown
  resultText: string
}

/** Questions of the agent with what the user answered, or that they were skipped. */
export function AskQuestionAnswersCard({ toolInput, resultText }: AskQuestionAnswersCardProps) {
  const asked = parseAskQuestionInput(toolInput)
  // Input that can't be parsed counts as no questions. A skipped result then still shows its
  // title, just without a list under it.
  const questions = asked.ok ? asked.value.questions : []
  const result = parseAskQuestionResultText(resultText)
  if (!result) return null
  const isSkipped = result.kind === 'skipped'
  const items = isSkipped
    ? questions.map(({ prompt }) => ({ questionPrompt: prompt, selectedAnswers: ['Skipped'] }))
    : buildAskQuestionTranscriptItems(questions, result.answers)
  // Answers that leave nothing to show hide the card, while a skip is worth telling even with no
  // prompts to list.
  if (!isSkipped && items.length === 0) return null

  return (
    <section className={styles.card} aria-label={isSkipped ? 'Questions skipped' : 'Answers'}>
      <h3 className={styles.title}>
        <IconQuestions size={14} />
        {askQuestionTranscriptTitle(result.kind, items.length)}
      </h3>
      {items.length > 0 && (
        <dl className={styles.items}>
          {items.map((item, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: given answers never move.
            <AnswersItem key={i} item={item} />
          ))}
        </dl>
      )}
    </section>
  )
}

const AnswersItem = ({ item }: { item: AskQuestionTranscriptItem }) => (
  <div>
    <dt>{item.questionPrompt}</dt>
    <dd>{item.selectedAnswers.join(', ')}</dd>
  </div>
)
