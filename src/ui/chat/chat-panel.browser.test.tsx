import '../base/tokens.css'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ReviewRecord } from '../../shared/reviews.ts'
import { STUDIO_TOOL_NAMES } from '../../shared/tool-names.ts'
import { sampleEdit } from '../demo/sample-edit.ts'
import { realCard } from '../demo/samples.ts'
import { createTestBridge, DONE } from '../testing/bridge-fixture.ts'
import { openChatPage } from '../testing/chat-page-fixture.tsx'
import { noteComposerKeystroke } from '../transcript/review/typing-guard.ts'

beforeEach(() => {
  localStorage.clear()
  // The typing guard outlives a test, and would swallow the next one's shortcuts.
  noteComposerKeystroke(0)
})

const command: ReviewRecord = {
  kind: 'execute',
  permission: 'execute',
  toolName: 'execute_luau',
  code: 'print(1)',
  description: 'Counting doors',
}

test('a message goes out beside a new chat, and its cards are answered from anywhere', async () => {
  const app = createTestBridge()
  const onBackgroundSend = vi.fn()
  const { field } = await openChatPage(app, { onBackgroundSend })
  await field.fill('Count the doors')
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.poll(() => app.asked('agent:run')).toHaveLength(1)
  expect(onBackgroundSend).toHaveBeenCalledOnce()

  const first = app.run().ask('card-1', command)
  await expect.element(page.getByText('Counting doors')).toBeVisible()
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  expect(await first).toMatchObject({ isApproved: true })

  const second = app.run().ask('card-2', command)
  // Right after an answer the next card takes none.
  await expect.element(page.getByRole('button', { name: /^Reject/ })).toBeEnabled()
  await userEvent.keyboard('{Escape}')
  expect(await second).toMatchObject({ isApproved: false })
})

test('the Reject button takes along what is written in the composer', async () => {
  const app = createTestBridge()
  const { say, field, button } = await openChatPage(app)
  void (await say('Count the doors')).ask('card-1', command)
  await field.fill('Only the red ones')
  await button(/^Reject & Revise/).click()
  await expect
    .poll(() => app.asked('agent:rejectReview'))
    .toEqual([{ toolUseID: 'card-1', message: 'Only the red ones' }])
})

test('an asset pick takes no words along, so they stay where they were written', async () => {
  const app = createTestBridge()
  const { say, field } = await openChatPage(app)
  const candidates = [realCard(8640678553)]
  const pick = (await say('Add a gun')).ask('pick', {
    ...{ kind: 'asset-pick', toolName: 'pick_asset', prompt: 'Which gun?', candidates, delayMs: 60_000 },
    ...{ recommendedAssetId: 8640678553, autoPickAt: Date.now() + 60_000 },
  })
  await expect.element(page.getByRole('region', { name: 'Which gun?' })).toBeVisible()
  await field.fill('A water gun')
  noteComposerKeystroke(0)
  await userEvent.keyboard('{Escape}')
  expect(await pick).toMatchObject({ isApproved: false })
  await expect.element(page.getByRole('region', { name: 'Which gun?' })).not.toBeInTheDocument()
  await expect.element(field).toHaveValue('A water gun')
})

test.each([
  ['the mouse', () => page.getByRole('radio').last().click()],
  ['an arrow key', () => userEvent.keyboard('{ArrowRight}')],
  [
    'the space bar',
    () => {
      page.getByRole('radio').last().element().focus()
      return userEvent.keyboard(' ')
    },
  ],
])('the key for yes takes the asset that was selected with %s, also from the message field', async (_, select) => {
  const app = createTestBridge()
  const { say, field } = await openChatPage(app)
  const candidates = [8640678553, 6880366374].map((id) => realCard(id))
  const pick = (await say('Add a gun')).ask('pick', {
    ...{ kind: 'asset-pick', toolName: 'pick_asset', prompt: 'Which gun?', candidates, delayMs: 60_000 },
    ...{ recommendedAssetId: 8640678553, autoPickAt: Date.now() + 60_000 },
  })
  await expect.element(page.getByRole('radio').last()).toBeVisible()
  page.getByRole('radio').first().element().focus()
  await select()
  await expect.element(page.getByRole('radio').last()).toBeChecked()
  await field.click()
  noteComposerKeystroke(0)
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  expect(await pick).toMatchObject({ isApproved: true, answers: [{ selectedOptionIds: ['6880366374'] }] })
})

test.each([
  ['the key for yes', () => userEvent.keyboard('{Control>}{Enter}{/Control}')],
  ['the key for no', () => userEvent.keyboard('{Escape}')],
  ['a button', async () => (page.getByRole('button', { name: /^Approve/ }).element() as HTMLElement).click()],
])('%s pressed twice answers one card, and not the next one unread', async (_, press) => {
  const app = createTestBridge()
  const { say } = await openChatPage(app)
  const run = await say('Count the doors')
  const first = run.ask('card-1', command)
  await expect.element(page.getByText('Counting doors')).toBeVisible()
  noteComposerKeystroke(0)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await press()
  await first
  const second = run.ask('card-2', { ...command, description: 'Counting windows' })
  await expect.element(page.getByText('Counting windows')).toBeVisible()
  await press()

  const answered = () => [...app.asked('agent:approveReview'), ...app.asked('agent:rejectReview')].length
  expect(answered()).toBe(1)
  await vi.advanceTimersByTimeAsync(500)
  await expect.element(page.getByRole('button', { name: /^Approve/ })).toBeEnabled()
  await press()
  await second
  expect(answered()).toBe(2)
})

test('the countdown to a recommended asset stands still while the user looks at the candidates', async () => {
  const app = createTestBridge()
  const { say, field } = await openChatPage(app)
  const candidates = [8640678553, 6880366374].map((id) => realCard(id))
  const delayMs = 60_000
  const review: ReviewRecord = {
    ...{ kind: 'asset-pick', toolName: 'pick_asset', prompt: 'Which gun?', candidates, delayMs },
    ...{ recommendedAssetId: 8640678553, autoPickAt: Date.now() + delayMs },
  }
  void (await say('Add a gun')).ask('pick', review)
  const held = () => app.asked('agent:holdAssetPick').map(({ toolUseID, hold }) => `${toolUseID} ${hold}`)
  for (const { name } of candidates) await page.getByRole('radio', { name }).hover()
  await expect.poll(held).toContain('pick true')
  await field.hover()
  await expect.poll(() => held().at(-1)).toBe('pick false')
})

test('the reason why nothing was undone is in sight', async () => {
  const app = createTestBridge()
  app.answer({
    'agent:checkRollback': () => ({ ok: false, error: 'Nothing was undone: you have changed Door since.' }),
  })
  const { say } = await openChatPage(app)
  const run = await say('Build a door')
  const { name, input, shortResult: preview, diffStat } = sampleEdit
  run.send(
    { type: 'tool-call', name, input, toolUseId: 'edit' },
    { type: 'tool-result', isError: false, preview, diffStat, toolUseId: 'edit' },
    { type: 'assistant-text', text: Array(80).fill('A door.').join('\n\n') },
    DONE,
  )
  const undo = page.getByRole('button', { name: 'Undo this message and its changes' })
  await expect.element(undo).toBeInTheDocument()
  page.getByRole('log').element().scrollTop = 0
  await undo.click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Undo' }).click()
  await expect.element(page.getByText('you have changed Door since')).toBeInViewport()
})

test('without Studio a message stays where it was written', async () => {
  const app = createTestBridge()
  const { field, button } = await openChatPage(app, { connStatus: 'waiting' })
  await field.fill('Open the door')
  await button('Connect to Studio to send').click()
  await page.getByRole('alertdialog', { name: 'Connect Roblox Studio' }).getByRole('button', { name: 'Got it' }).click()
  await expect.element(field).toHaveValue('Open the door')
  expect(app.asked('agent:run')).toEqual([])
})

test('the key that lets the agent run everything says so, and so does the way back', async () => {
  const app = createTestBridge()
  const { field } = await openChatPage(app)
  // Both notices go away by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const isMarked = () => field.element().closest('[data-warns="true"]') !== null
  await userEvent.keyboard('{Control>}{Shift>}M{/Shift}{/Control}')
  await expect.element(page.getByText('changes are made without asking')).toBeVisible()
  expect(isMarked()).toBe(true)
  await userEvent.keyboard('{Control>}{Shift>}M{/Shift}{/Control}')
  await expect.element(page.getByText('you are asked before each change')).toBeVisible()
  expect(isMarked()).toBe(false)
  await expect.element(page.getByRole('alert')).toHaveAttribute('data-tone', 'neutral')
  await expect.poll(() => app.asked('agent:setChatAllowAll').at(-1)).toMatchObject({ enabled: false })
})

test.each([1200, 765, 500])('the answer stands exactly over the composer in %i pixels', async (width) => {
  await page.viewport(width, 400)
  const app = createTestBridge()
  const { field, say } = await openChatPage(app)
  const run = await say('Count the doors')
  run.send({ type: 'assistant-text', text: 'A door. '.repeat(400) }, DONE)
  const answer = page.getByText(/^A door/)
  await expect.element(answer).toBeVisible()

  const sides = (element: Element | null) => {
    const { left, right } = element?.getBoundingClientRect() ?? {}
    return [left, right]
  }
  expect(sides(answer.element())).toEqual(sides(field.element().closest('[class*="composer"]')))
})

test('in the smallest window the card of Python for Blender shows code as well as what it can reach', async () => {
  await page.viewport(440, 260)
  const { say } = await openChatPage(createTestBridge())
  const detail = 'import os\n'.repeat(20)
  const toolName = STUDIO_TOOL_NAMES.blenderRunPython
  void (await say('Build a chair')).ask('card', {
    kind: 'action',
    permission: 'execute',
    toolName,
    title: 'Run',
    detail,
  })
  await expect.element(page.getByText(/^Python in Blender reaches your computer/)).toBeVisible()
  const height = (role: 'region' | 'note', name?: string) => page.getByRole(role, { name }).element().clientHeight
  expect(height('region', 'Details')).toBeGreaterThan(36)
  expect(height('note')).toBeGreaterThan(20)
})

test('a line names the subagents at work, and a press shows them', async () => {
  const app = createTestBridge()
  const onOpenDelegate = vi.fn()
  const { button, say } = await openChatPage(app, { onOpenDelegate })
  const run = await say('Look at all doors')
  const delegate = (toolUseId: string) =>
    run.send({ type: 'tool-call', name: 'Agent', input: { description: 'look' }, toolUseId })
  delegate('one')
  await button('1 subagent working').click()
  expect(onOpenDelegate).toHaveBeenLastCalledWith(expect.stringMatching(/^\d+-/))
  delegate('two')
  await button('2 subagents working').click()
  expect(onOpenDelegate).toHaveBeenLastCalledWith('__subagents_list__')
})

test('new questions have no answers yet, even when they bear the names of the last ones', async () => {
  const app = createTestBridge()
  const { say } = await openChatPage(app)
  const run = await say('Build a door')
  const ask = (card: string, prompt: string) => {
    const options = ['Red', 'Blue'].map((label) => ({ id: label, label }))
    const questions = [{ id: 'q1', prompt, options, allowMultiple: false }]
    void run.ask(card, { kind: 'questions', toolName: 'ask_question', questions })
  }
  ask('card-1', 'Which door?')
  await page.getByText('Red').click()
  await expect.element(page.getByRole('button', { name: 'Continue' })).toBeEnabled()
  noteComposerKeystroke(0)
  ask('card-2', 'Which wall?')
  await expect.element(page.getByText('Which wall?')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Continue' })).toBeDisabled()
  await expect.element(page.getByRole('region', { name: 'Questions' })).toHaveFocus()
})

test('questions are answered by key though nothing has the focus, and the rest in words with Send', async () => {
  const app = createTestBridge()
  const { button, field, say } = await openChatPage(app)
  const options = ['Red', 'Blue'].map((label) => ({ id: label, label }))
  const questions = ['door', 'wall', 'roof'].map((id) => ({
    id,
    prompt: `Which ${id}?`,
    options,
    allowMultiple: false,
  }))
  const run = await say('Build a house')
  noteComposerKeystroke(0)
  const answer = run.ask('card', { kind: 'questions', toolName: 'ask_question', questions })
  const card = page.getByRole('region', { name: 'Questions' })
  await expect.element(card).toHaveFocus()
  // The composer looks for a free focus with the next frame after a change.
  await new Promise(requestAnimationFrame)
  card.element().blur()
  for (const [key, next] of [
    ['b', '2 of 3'],
    ['a', '3 of 3'],
  ] as const) {
    await userEvent.keyboard(key)
    await expect.element(card.getByText(next)).toBeVisible()
  }
  await expect.element(field).toHaveValue('')

  await field.fill('of straw')
  await button('Send').click()
  expect(await answer).toMatchObject({
    isApproved: true,
    answers: [{ selectedOptionIds: ['Blue'] }, { selectedOptionIds: ['Red'] }, {}, { freeformText: 'of straw' }],
  })
  await expect.element(field).toHaveValue('')
})

test('a question about one chat does not lie over another', async () => {
  const app = createTestBridge()
  const { button, change, say } = await openChatPage(app)
  const run = await say('Build a door')
  run.send({ type: 'assistant-text', text: 'Done.' }, DONE)
  await button('Undo this message and its changes').click()
  const question = page.getByRole('alertdialog', { name: 'Undo this message?' })
  await expect.element(question).toBeVisible()
  await change({ panelActive: false })
  await expect.element(question).not.toBeInTheDocument()
  await change({ panelActive: true })
  await expect.element(question).toBeVisible()
})

test('what the agent did can be kept, and what it suggests is written for the user', async () => {
  const app = createTestBridge()
  const { field, button, say } = await openChatPage(app)
  const run = await say('Open the door')
  const edits = [{ old_string: 'open(1)', new_string: 'open(-1)' }]
  const input = { target_file: 'game.Workspace.Door', edits }
  const diffStat = { added: 1, removed: 1, targetFile: input.target_file, editCount: 1 }
  run.send(
    { type: 'tool-call', name: 'edit_script', toolUseId: 'edit', input },
    { type: 'tool-result', toolUseId: 'edit', isError: false, preview: 'Applied', diffStat },
    { type: 'suggest-next-steps', tasks: [{ title: 'Add a bell', description: 'It rings once.' }] },
    { type: 'assistant-text', text: 'It opens outwards.' },
    DONE,
  )
  await page.getByRole('button', { name: '1 File' }).click()
  await page.getByRole('button', { name: /Workspace/ }).click()
  await expect.element(page.getByText('open(-1)')).toBeVisible()
  await button('Keep').click()
  await page
    .getByRole('alertdialog', { name: 'Turn on auto keep all?' })
    .getByRole('button', { name: 'Not now' })
    .click()
  await expect.element(button('Keep')).not.toBeInTheDocument()

  await button('Add a bell: It rings once.').click()
  await expect.element(field).toHaveValue('Add a bell. It rings once.')
  await expect.element(field).toHaveFocus()
})

test('a plan is built from its card, by key only without a change request, and plan mode is left where it began', async () => {
  const app = createTestBridge()
  const onOpenPlanRail = vi.fn()
  const { button, field, say } = await openChatPage(app, { onOpenPlanRail })
  const run = await say('Plan a shop')
  run.send(
    { type: 'tool-call', name: 'enter_plan_mode', toolUseId: 'switch', input: {} },
    { type: 'tool-result', toolUseId: 'switch', isError: false, preview: 'Plan mode is on.' },
  )
  run.setPlanMode(true)
  await expect.element(button('Exit plan mode')).toBeVisible()

  const plan = { planId: 'shop', planSummary: 'A shop', planDescription: '', planBody: '', planSteps: ['Build it'] }
  run.send({ type: 'plan-updated', ...plan })
  const answer = run.ask('plan', { kind: 'plan', toolName: 'propose_plan', ...plan })
  const card = page.getByRole('region', { name: 'Created plan' })
  await card.getByRole('button', { name: 'View Plan' }).click()
  expect(onOpenPlanRail).toHaveBeenCalledOnce()
  await field.fill('With two floors')
  noteComposerKeystroke(0)
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  expect(app.asked('agent:approveReview')).toEqual([])
  await card.getByRole('button', { name: 'Build' }).click()
  expect(await answer).toMatchObject({ isApproved: true })
  await expect.element(card).not.toBeInTheDocument()
})

test('a long wait for the first answer says so', async () => {
  const app = createTestBridge()
  const { field } = await openChatPage(app)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  await field.fill('Build a castle')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Planning', { exact: true })).toBeVisible()
  await vi.advanceTimersByTimeAsync(12_000)
  await expect.element(page.getByText('Still planning')).toBeVisible()
  await vi.advanceTimersByTimeAsync(33_000)
  await expect.element(page.getByText('Always planning')).toBeVisible()
})
