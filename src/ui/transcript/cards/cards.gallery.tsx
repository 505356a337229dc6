/*
 * Puts the cards of a chat side by side in their different states, drawn from sample data. The
 * constants at the top feed several samples, so a change to one shows in each card that uses it.
 * `asked` and `answered` belong together through their ids. The plan and new-chat callbacks do
 * nothing, and install states are handed in as props, so the offers can be drawn without an
 * install going on.
 */
import type { BlenderInstallState } from '../../../shared/blender.ts'
import type { TodoItem } from '../../../shared/plans.ts'
import { ASK_QUESTION_SKIP_MESSAGE, FREEFORM_OPTION_ID, formatAskQuestionResult } from '../../../shared/questions.ts'
import type { ShowResultBlock } from '../../../shared/result-cards.ts'
import type { GalleryArea } from '../../gallery/area.ts'
import { Column } from '../../gallery/layout.tsx'
import { OfferActionContext } from '../panel-context.ts'
import { AskQuestionAnswersCard } from './answers-card.tsx'
import { SuggestNextStepsCard } from './next-steps-card.tsx'
import { ModelingOffer, OfferActionCard } from './offer-card.tsx'
import { PlanCard } from './plan-card.tsx'
import { PlanCreatedCard } from './plan-created-card.tsx'
import { ResultCard } from './result-card.tsx'
import { WorkingChecklist } from './working-checklist.tsx'

/**
 * The ids tie this to `answered`: the card finds prompts and labels by them, so an id renamed here
 * alone would drop its answer or label from the sample.
 */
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
/**
 * Made with the shared formatter, so the sample has the same text form as a real result. The
 * second answer joins an option with words typed over two lines. One sample below keeps only the
 * first two lines of this text, so its line layout matters there.
 */
const answered = formatAskQuestionResult([
  { questionId: 'side', selectedOptionIds: ['away'] },
  {
    questionId: 'sound',
    selectedOptionIds: ['creak', FREEFORM_OPTION_ID],
    freeformText: 'a bell in the shop\nand nothing at night',
  },
])

/**
 * Three steps, but the first plan sample has only two statuses: the last step gets none and is
 * drawn as not begun. In the other sample 'new word' is no known status and ends up with the same
 * empty ring.
 */
const steps = ['Move the hinge to the edge', 'Open away from whoever touches the door', 'Let the vault ask for a key']
const item = (content: string, activeForm: string, status: TodoItem['status']): TodoItem => ({
  content,
  activeForm,
  status,
})
/**
 * One item in each status. The finished checklist maps them to copies with the status 'completed',
 * so this array stays as it is for the first one.
 */
const items = [
  item('Move the hinge', 'Moving the hinge', 'completed'),
  item('Add the creak', 'Adding the creak', 'in_progress'),
  item('Try it with two players', 'Trying it with two players', 'pending'),
]
const nothing = () => {}

/**
 * Shows the stored shapes that a step can have: a record with both fields, a plain text whose
 * leading emoji is stripped, and a record with an empty description, whose label is then the title
 * alone.
 */
const nextSteps = [
  { title: 'Add a doorbell', description: 'One that rings in the whole house' },
  '🔔 Let the vault close by itself at night',
  { title: 'Try the doors with two players', description: '' },
]
/**
 * One block of each type that the result card draws. Figures are ready-made text: '2,318' is
 * printed with the comma it has here.
 */
const blocks: ShowResultBlock[] = [
  {
    type: 'stats',
    items: [
      { label: 'Doors', value: '14' },
      { label: 'Scripts', value: '6' },
      { label: 'Parts', value: '2,318' },
    ],
  },
  {
    type: 'table',
    columns: ['Door', 'Opens', 'Locked'],
    rows: [
      ['Lobby', 'away from the player', 'no'],
      ['Vault', 'into the vault', 'with a key'],
    ],
  },
  {
    type: 'swatches',
    items: [
      { label: 'Oak', color: '#8b5e3c' },
      { label: 'Brass', color: '#c9a227' },
    ],
  },
]

/**
 * Goes past `OfferActionCard`, which would read the current install through a hook and so could
 * show only one state at a time.
 */
const offerOf = (install: BlenderInstallState) => <ModelingOffer install={install} />

/**
 * The new-chat offer needs its context around it, as it draws nothing without a handler. The
 * modeling offers cover the install states except 'unsupported'. In the download sample 1.4e8 of
 * 4e8 bytes are 35 percent, and the 2.6e8 left at 2.5e6 a second take 104 seconds, close to the
 * `etaSec` of 100.
 */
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
    'A created plan': (
      <>
        <PlanCreatedCard
          title="Doors that open away from the player"
          description="The hinge moves to the edge, the door looks at who touches it, and the vault gets a lock of its own. Sounds stay as they are, but they play once even when two players come at the same time. Nothing else changes in the lobby, and the lift keeps the doors that it has."
          disabled={false}
          onViewPlan={nothing}
          onBuild={nothing}
          onDiscard={nothing}
        />
        <PlanCreatedCard
          title="Doors"
          description=""
          disabled
          onViewPlan={nothing}
          onBuild={nothing}
          onDiscard={nothing}
        />
      </>
    ),
    'A plan that is being built': (
      <>
        <PlanCard summary="Doors that open away" steps={steps} statuses={['done', 'in_progress']} />
        <PlanCard summary="Doors that open away" steps={steps} statuses={['done', 'blocked', 'new word']} />
      </>
    ),
    'A checklist': (
      <>
        <WorkingChecklist chatId="gallery" items={items} />
        <WorkingChecklist chatId="gallery-done" items={items.map((one) => ({ ...one, status: 'completed' }))} />
      </>
    ),
    'Next steps': (
      <>
        <SuggestNextStepsCard tasks={nextSteps} disabled={false} />
        <SuggestNextStepsCard tasks={nextSteps} disabled />
      </>
    ),
    'A result': <ResultCard title="The lobby in figures" blocks={blocks} />,
    Offers: (
      <>
        <OfferActionContext value={{ onNewChat: nothing }}>
          <OfferActionCard action="new_chat" />
        </OfferActionContext>
        {offerOf({ state: 'not-installed', bytes: 4e8, version: '5' })}
        {offerOf({
          state: 'downloading',
          received: 1.4e8,
          total: 4e8,
          version: '5',
          bytesPerSec: 2.5e6,
          etaSec: 100,
          resumed: false,
          attempt: 1,
          retrying: false,
        })}
        {offerOf({ state: 'installing', version: '5', step: 'verifying' })}
        {offerOf({ state: 'error', message: 'There is not enough room on the disk.', bytes: 4e8, version: '5' })}
        {offerOf({ state: 'ready', version: '5', path: '' })}
      </>
    ),
  },
}
