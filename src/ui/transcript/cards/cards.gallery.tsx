import { ASK_QUESTION_SKIP_MESSAGE, FREEFORM_OPTION_ID, formatAskQuestionResult } from '../../../shared/questions.ts'
import type { GalleryArea } from '../../shell/gallery/area.ts'
import { Column } from '../../shell/gallery/layout.tsx'
import { AskQuestionAnswersCard } from './answers-card.tsx'

const asked = {
  questions: [
    {
      id: 'side',
      prompt: 'Which way should the doors open?',
      options: [
        { id: 'away', label: 'Away from whoever touches them' },
        { id: 'in', label: 'Always into the room' },
      ],
    },
    {
      id: 'sound',
      prompt: 'What should be heard?',
      options: [
        { id: 'creak', label: 'A creak' },
        { id: 'slam', label: 'A slam' },
      ],
    },
  ],
}
const answered = formatAskQuestionResult([
  { questionId: 'side', selectedOptionIds: ['away'] },
  {
    questionId: 'sound',
    selectedOptionIds: ['creak', FREEFORM_OPTION_ID],
    freeformText: 'a bell in the shop\nand nothing at night',
  },
])

export const area: GalleryArea = {
  title: 'Cards in a chat',
  cards: {
    Answers: (
      <Column>
        <AskQuestionAnswersCard toolInput={asked} resultText={answered} />
        <AskQuestionAnswersCard toolInput={asked} resultText={answered.split('\n').slice(0, 2).join('\n')} />
        <AskQuestionAnswersCard toolInput={asked} resultText={ASK_QUESTION_SKIP_MESSAGE} />
      </Column>
    ),
  },
}
