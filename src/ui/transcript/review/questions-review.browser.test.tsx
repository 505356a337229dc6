/*
 * Answers the questions card in a browser, mostly by keys, and checks what reaches `onContinue`
 * and `onSkip`. The answers live in a store outside the card: `Card` passes its state in and
 * writes changes back, and Continue sends the result of `buildAnswers` to a mock, from which
 * `given` reads a short form. Store, mocks and the time of the last composer keystroke are shared,
 * so they are reset before each test.
 */
import '../../base/fonts.ts'
import '../../base/tokens.css'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { AskedQuestion } from '../../../shared/reviews.ts'
import { createStore, useStore } from '../../base/store.ts'
import { buildAnswers, EMPTY_SHEET } from './answer-sheet.ts'
import { QuestionsReview } from './questions-review.tsx'
import { noteComposerKeystroke } from './typing-guard.ts'

/**
 * Two options take the letters a and b, which leaves c for the answer of one's own.
 */
const question = (id: string, allowMultiple = false): AskedQuestion => ({
  id,
  prompt: `Which ${id}?`,
  allowMultiple,
  options: [
    { id: 'red', label: `Red ${id}` },
    { id: 'blue', label: `Blue ${id}` },
  ],
})

const answers = createStore(EMPTY_SHEET)
const onContinue = vi.fn()
const onSkip = vi.fn()
beforeEach(() => {
  vi.resetAllMocks()
  answers.set(EMPTY_SHEET)
  // Puts the last keystroke far into the past, so that the card does not take the user to be
  // typing.
  noteComposerKeystroke(0)
})

/**
 * `onAnswer` gets a function from the old sheet to the new one. It is applied to the store's
 * present state and not to the one last rendered, so two quick changes both count. `more` comes
 * last and can overrule `disabled` and `panelActive`.
 */
const Card = ({ questions, ...more }: { questions: AskedQuestion[] }) => (
  <QuestionsReview
    review={{ kind: 'questions', toolName: 'ask_question', questions }}
    disabled={false}
    panelActive
    answers={useStore(answers, (state) => state)}
    onAnswer={(changed) => answers.set(changed(answers.get()))}
    onContinue={() => onContinue(buildAnswers(questions, answers.get()))}
    onSkip={onSkip}
    {...more}
  />
)
/**
 * The input stands in for the place where the user may be writing while the card is up.
 */
const card = (questions: AskedQuestion[], more = {}) => (
  <>
    <input aria-label="Composer" />
    <Card questions={questions} {...more} />
  </>
)

/**
 * Written out here, so that a changed id makes these tests fail.
 */
const OTHER = '__freeform_other__'
/** Each question's answer in short. */
const given = () =>
  onContinue.mock.lastCall?.[0].map(({ selectedOptionIds = [] as string[], freeformText = '' }) =>
    [...selectedOptionIds, freeformText].filter(Boolean).join(' '),
  )

// Answers come in the order of the questions, whatever order they were given in: "{Tab}ba" answers
// the wall with blue, then the door with red, and yields red, blue. Within a question that allows
// several, the ids come in the order of picking, so "ba" yields "blue red".
test.each<[string, AskedQuestion[], string, string[]]>([
  ['one letter a question', [question('door'), question('wall')], 'aB{Enter}', ['red', 'blue']],
  ['the last question first', [question('door'), question('wall')], '{Tab}ba{Enter}', ['red', 'blue']],
  [
    'back to the first question from the last',
    [question('door'), question('wall')],
    '{Shift>}{Tab}{/Shift}ab{Enter}',
    ['blue', 'red'],
  ],
  ['arrows and Space', [question('door')], '{ArrowDown}{ArrowDown} {Enter}', ['blue']],
  ['Space alone', [question('door')], ' {Enter}', ['red']],
  ['several options, in their order', [question('door', true)], 'ba{Enter}', ['blue red']],
  ['an option let go again', [question('door', true)], 'aba{Enter}', ['blue']],
  ['an empty answer of one’s own', [question('door')], 'c{Enter}', [OTHER]],
  ['letters of no option', [question('door')], 'dza{Enter}', ['red']],
])('answered with %s', async (_, questions, keys, answers) => {
  await render(card(questions))
  // Splits the keys into single presses: a whole Shift group, a key in braces, or one character.
  // "{Tab}ba{Enter}" makes four. Awaiting each one lets the card move on before the next arrives.
  for (const key of keys.match(/\{Shift>\}.*\{\/Shift\}|\{\w+\}|./g) ?? []) await userEvent.keyboard(key)
  await expect.poll(given).toEqual(answers)
})

test('on a Cyrillic layout, the letters of the options are those at the same keys', async () => {
  await render(card([question('door'), question('wall')]))
  // Sends the Cyrillic letter as `key` with the key code of the Latin one, 65 for "A", as such a
  // layout does.
  const press = (key: string, code: string) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent('keydown', { key, keyCode: code.charCodeAt(0), bubbles: true }),
    )
  press('ф', 'A')
  // A question with a single choice gives way to the next as soon as it is answered.
  await expect.element(page.getByText('2 of 2')).toBeVisible()
  press('и', 'B')
  await userEvent.keyboard('{Enter}')
  await expect.poll(given).toEqual(['red', 'blue'])
})

test('an answer of one’s own can have several lines, and stays when an option is chosen after all', async () => {
  await render(card([question('door'), question('wall')]))
  const [door, wall] = page.getByPlaceholder('Other...').elements()
  if (!door || !wall) throw new Error('There is no field for an own answer.')
  // Shift+Enter breaks the line within the answer, and the plain Enter after it leads to the next
  // question.
  await userEvent.type(door, 'green{Shift>}{Enter}{/Shift}and gold')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('2 of 2')).toBeVisible()
  await userEvent.type(wall, 'white')
  await page.getByRole('button', { name: 'Blue wall' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  // Choosing blue takes the place of "Other" in the selection, but the typed "white" is still sent
  // along.
  expect(given()).toEqual([`${OTHER} green\nand gold`, 'blue white'])
})

test('the whole row of an answer of one’s own leads into its field', async () => {
  await render(card([question('door')]))
  const field = page.getByPlaceholder('Other...')
  const row = field.element().parentElement
  if (!row) throw new Error('The field stands in no row.')
  // The second press finds "Other" already chosen and must leave it so.
  for (const _ of [1, 2]) {
    await userEvent.click(row, { position: { x: row.clientWidth - 2, y: 2 } })
    await expect.element(field).toHaveFocus()
    await expect.element(page.getByRole('button', { name: 'Other' })).toHaveAttribute('aria-pressed', 'true')
  }
})

test('what is not meant for the card does not answer it', async () => {
  const screen = await render(card([question('door')]))
  // Tries to pick, to continue and to skip in one go. The mocks are not reset in between, so a
  // call from an earlier round would fail here too.
  const press = async () => {
    await userEvent.keyboard('a{Enter}{Escape}')
    expect(onContinue).not.toHaveBeenCalled()
    expect(onSkip).not.toHaveBeenCalled()
  }
  await page.getByLabelText('Composer').click()
  await press()

  // Still typing, however long the keys take to arrive.
  noteComposerKeystroke(Number.POSITIVE_INFINITY)
  // With the focus out of the composer, just the noted keystroke is left to hold the keys back.
  page.getByLabelText('Composer').element().blur()
  await press()
  noteComposerKeystroke(0)

  await page.getByRole('button', { name: 'Minimize questions' }).click()
  await press()
  // Opens the card again. Its text also shows that none of the letters so far picked an option.
  await page.getByText('0 of 1 answered').click()
  await screen.rerender(card([question('door')], { panelActive: false }))
  await press()
  await screen.rerender(card([question('door')]))
  // The letter with a modifier is a shortcut and no answer. Escape alone then skips, which proves
  // that the card listens again.
  await userEvent.keyboard('{ControlOrMeta>}a{/ControlOrMeta}{Escape}')
  expect(onSkip).toHaveBeenCalledOnce()
})

test('a card that appears while the user stops to think in the middle of a text is not answered', async () => {
  const screen = await render(card([question('door')], { panelActive: false }))
  const field = page.getByLabelText('Composer')
  await field.fill('Add')
  // The card becomes active while the composer has the focus and must not draw it away, or the
  // rest of the sentence would answer the question.
  await screen.rerender(card([question('door')]))
  await userEvent.keyboard(' a boat{Enter}')
  await expect.element(field).toHaveValue('Add a boat')
  expect(onContinue).not.toHaveBeenCalled()
})

test('an answer that did not get through can be given again', async () => {
  const screen = await render(card([question('door')]))
  // The second Enter comes while the first answer is under way and must not send it twice.
  await userEvent.keyboard('a{Enter}{Enter}')
  expect(onContinue).toHaveBeenCalledOnce()
  await expect.element(page.getByRole('button', { name: 'Continue' })).toBeDisabled()
  // `disabled` going on and off again is how the card learns that the answer is open once more,
  // after which Continue works a second time.
  await screen.rerender(card([question('door')], { disabled: true }))
  await screen.rerender(card([question('door')]))
  await page.getByRole('button', { name: 'Continue' }).click()
  expect(onContinue).toHaveBeenCalledTimes(2)
})
