import '../../base/fonts.ts'
import '../../base/tokens.css'
import { beforeEach, expect, test } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import type { ReviewRecord } from '../../../shared/reviews.ts'
import { writeComposerDraft } from '../../base/chat-memory.ts'
import { accessibilityFindings } from '../../testing/accessibility-fixture.ts'
import { createTestBridge, DONE } from '../../testing/bridge-fixture.ts'
import { openChatPage } from '../../testing/chat-page-fixture.tsx'
import { attachmentsFromFileList } from './attachments.ts'

beforeEach(() => localStorage.clear())

const tasksOf = (app: ReturnType<typeof createTestBridge>) => app.asked('agent:run').map(({ task }) => task)

test('a message goes out with Enter, and the next one waits for its turn', async () => {
  const app = createTestBridge()
  const { field, button } = await openChatPage(app)
  await expect.element(field).toHaveFocus()
  await expect.element(button('Send')).toBeDisabled()
  await userEvent.keyboard('Open{Shift>}{Enter}{/Shift}the door{Enter}')
  await expect.poll(() => tasksOf(app)).toEqual(['Open\nthe door'])

  // The field has moved below the log, and is still the one to write in.
  await expect.element(field).toHaveFocus()
  await expect.element(button('Stop')).toBeVisible()
  await userEvent.keyboard('And close it{Enter}')
  await expect.element(page.getByRole('list', { name: 'Queued messages' })).toHaveTextContent('And close it')
  await expect.element(field).toHaveValue('')

  app.run().send({ type: 'assistant-text', text: 'It opens.' }, DONE)
  await expect.poll(() => tasksOf(app)).toEqual(['Open\nthe door', 'And close it'])
})

test('who edits a message that waits for Studio finds the unfinished words in its place, and not sent', async () => {
  const app = createTestBridge()
  app.answer({ 'agent:injectMessage': () => ({ injected: false }) })
  const { field, say, button, change } = await openChatPage(app)
  const run = await say('Open the door')
  await field.fill('And close it')
  await userEvent.keyboard('{Enter}')
  const queue = page.getByRole('list', { name: 'Queued messages' })
  await expect.element(queue).toHaveTextContent('And close it')
  await change({ connStatus: 'waiting' })
  run.send({ type: 'assistant-text', text: 'It opens.' }, DONE)
  await button('Got it').click()

  await field.fill('Then pai')
  await button('Edit queued message').click()
  await expect.element(field).toHaveValue('And close it')
  await expect.element(queue).toHaveTextContent('Then paiNot sent')
  await change({ connStatus: 'connected' })
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => tasksOf(app)).toEqual(['Open the door', 'And close it'])
  app.run().send({ type: 'assistant-text', text: 'It closes.' }, DONE)
  await expect.element(page.getByText('It closes.')).toBeVisible()
  await expect.element(queue).toHaveTextContent('Then paiNot sent')
  expect(tasksOf(app)).toHaveLength(2)
})

test('who sends and stops with the mouse goes on writing', async () => {
  const app = createTestBridge()
  const { field, button } = await openChatPage(app)
  await field.fill('Open the door')
  // The second click of a double click meets Stop.
  await button('Send').dblClick()
  await expect.poll(() => tasksOf(app)).toEqual(['Open the door'])
  await expect.element(field).toHaveFocus()
  expect(app.asked('agent:stop')).toEqual([])
  await button('Stop').click()
  await expect.element(field).toHaveValue('Open the door')
  await expect.element(field).toHaveFocus()
})

test('typing goes on at the end of a draft that was kept', async () => {
  writeComposerDraft(null, 'Open the')
  const { field } = await openChatPage(createTestBridge())
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard(' door')
  await expect.element(field).toHaveValue('Open the door')
})

test('from a button, letters go to the composer, and its paging keys move the chat', async () => {
  const app = createTestBridge()
  const { field, say, button } = await openChatPage(app)
  const run = await say('Count the doors')
  run.send({ type: 'assistant-text', text: 'A door. '.repeat(2000) })
  await expect.element(page.getByText(/^A door/)).toBeVisible()
  const log = page.getByRole('log').element()
  const left = () => log.scrollHeight - log.clientHeight - log.scrollTop
  await expect.poll(left).toBeLessThan(2)

  button('Add').element().focus()
  await userEvent.keyboard('Door{PageUp}')
  await expect.element(field).toHaveValue('Door')
  await expect.poll(left).toBeGreaterThan(log.clientHeight / 2)
  // The answer may still unfold, so that its end is more than one page away.
  const afterPageDown = async () => {
    await userEvent.keyboard('{PageDown}')
    return left()
  }
  await expect.poll(afterPageDown).toBeLessThan(2)

  // Who is soon back at the end reads on there.
  await userEvent.keyboard('{PageUp}{PageDown}')
  await expect.poll(left).toBeLessThan(2)
  const { scrollHeight } = log
  run.send({ type: 'assistant-text', text: 'A window. '.repeat(2000) }, DONE)
  await expect.poll(() => log.scrollHeight).toBeGreaterThan(scrollHeight + log.clientHeight)
  await expect.poll(left).toBeLessThan(2)
})

test('after a click into the chat, what is pasted goes to the composer', async () => {
  const { field, say } = await openChatPage(createTestBridge())
  ;(await say('Count the doors')).send({ type: 'assistant-text', text: 'Three doors.' }, DONE)
  await field.fill('Open the second one')
  await userEvent.keyboard('{ControlOrMeta>}ac{/ControlOrMeta}{Backspace}')
  await page.getByText('Three doors.').click()
  await expect.element(field).not.toHaveFocus()
  await userEvent.keyboard('{ControlOrMeta>}v{/ControlOrMeta}')
  await expect.element(field).toHaveValue('Open the second one')
})

test('what an input method puts together is not sent before it is finished', async () => {
  const app = createTestBridge()
  const { field } = await openChatPage(app)
  await expect.element(field).toHaveFocus()
  const system = cdp() as unknown as { send(method: string, params: object): Promise<unknown> }
  await system.send('Input.imeSetComposition', { text: 'にほ', selectionStart: 2, selectionEnd: 2 })
  await system.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
  expect(tasksOf(app)).toEqual([])

  await system.send('Input.insertText', { text: '日本' })
  await expect.element(field).toHaveValue('日本')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => tasksOf(app)).toEqual(['日本'])
})

test('the field grows with its text up to a limit', async () => {
  const { field } = await openChatPage(createTestBridge())
  const height = () => field.element().clientHeight
  const oneLine = height()
  const lineHeight = Number.parseFloat(getComputedStyle(field.element()).lineHeight)
  await field.fill('one\ntwo\nthree')
  expect(height()).toBe(oneLine + 2 * lineHeight)
  await field.fill('line\n'.repeat(40))
  expect(height()).toBe(oneLine - lineHeight + 180)
  await field.fill('')
  expect(height()).toBe(oneLine)
})

test('earlier prompts come back with the arrow keys', async () => {
  const app = createTestBridge()
  const { field } = await openChatPage(app)
  for (const text of ['First', 'Second']) {
    await field.fill(text)
    await userEvent.keyboard('{Enter}')
    await expect.poll(() => tasksOf(app)).toContain(text)
    app.run().send(DONE)
    await expect.element(page.getByRole('button', { name: 'Stop' })).not.toBeInTheDocument()
  }
  await field.fill('half a thought')
  // On macOS, Home does not move the caret.
  ;(field.element() as HTMLTextAreaElement).setSelectionRange(0, 0)
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(field).toHaveValue('Second')
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(field).toHaveValue('First')
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  await expect.element(field).toHaveValue('half a thought')

  // Who goes on with an earlier prompt gets the half thought back afterwards.
  ;(field.element() as HTMLTextAreaElement).setSelectionRange(0, 0)
  await userEvent.keyboard('{ArrowUp}, please{Enter}')
  await expect.poll(() => tasksOf(app)).toContain('Second, please')
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(field).toHaveValue('half a thought')
  // Once it is finished and sent, it is an earlier prompt itself.
  await userEvent.keyboard(' is whole{Enter}{ArrowUp}')
  await expect.element(field).toHaveValue('Second, please')
})

const picture = (name: string, { type = 'image/png', bytes = 100 } = {}) =>
  new File([new Uint8Array(bytes)], name, { type })

/** Files as the system hands them over. */
function brought(...files: File[]) {
  const data = new DataTransfer()
  for (const file of files) data.items.add(file)
  return data
}

const attached = () =>
  page
    .getByRole('list', { name: 'Attachments' })
    .getByRole('img')
    .elements()
    .map((image) => (image as HTMLImageElement).alt)

test('pictures are pasted, dropped and taken away again', async () => {
  const { field, button } = await openChatPage(createTestBridge())
  const give = (event: Event) => field.element().dispatchEvent(event)
  const paste = (...files: File[]) =>
    give(new ClipboardEvent('paste', { clipboardData: brought(...files), bubbles: true, cancelable: true }))
  const drag = (type: string, data: DataTransfer) =>
    give(new DragEvent(type, { dataTransfer: data, bubbles: true, cancelable: true }))

  expect(paste(picture('door.png'))).toBe(false)
  await expect.poll(attached).toEqual(['door.png'])
  expect(paste()).toBe(true)

  const words = new DataTransfer()
  words.setData('text/plain', 'door')
  expect(drag('dragover', words)).toBe(true)
  expect(drag('dragover', brought(picture('a.png')))).toBe(false)
  drag('drop', brought(picture('roof.bmp', { type: 'image/bmp' }), picture('floor.jpg', { type: 'image/jpg' })))
  await expect.poll(attached).toEqual(['door.png', 'floor.jpg'])
  await expect.element(page.getByRole('alert')).toHaveTextContent('Use PNG, JPEG, WebP, or GIF.')

  await button('Remove door.png').click()
  expect(attached()).toEqual(['floor.jpg'])
  await expect.element(field).toHaveFocus()
  await button('Remove floor.jpg').click()
  expect(attached()).toEqual([])

  await button('Dismiss').click()
  drag('drop', brought(picture('plan.pdf', { type: 'application/pdf' })))
  await expect.element(page.getByRole('alert')).toHaveTextContent('Use PNG, JPEG, WebP, or GIF.')
})

test.each([
  ['six of them', Array.from({ length: 6 }, (_, i) => picture(`${i}`)), 5, 'Up to 5 images per message.'],
  ['the largest allowed', [picture('big', { bytes: 4 * 1024 * 1024 })], 1, undefined],
  ['one too large', [picture('huge', { bytes: 4 * 1024 * 1024 + 1 })], 0, 'Image is too large (max 4 MB).'],
  ['an empty file', [picture('empty', { bytes: 0 })], 0, 'Could not read image.'],
])('pictures: %s', async (_, files, count, error) => {
  expect(await attachmentsFromFileList(files, 0)).toMatchObject({ images: { length: count }, error })
})

const change: ReviewRecord = {
  kind: 'edit',
  permission: 'edit',
  toolName: 'edit_script',
  targetFile: 'game.Workspace.Door.Open',
  isCreate: false,
  edits: [],
  oldSource: 'wait(2)',
  newSource: 'wait(1)',
  diff: '-wait(2)\n+wait(1)',
}

test('words written on a change that waits go back with it', async () => {
  const app = createTestBridge()
  const { field, button, say } = await openChatPage(app)
  const run = await say('Open the door')
  const answer = run.ask('card-1', change)
  await expect.element(field).toHaveAttribute('placeholder', 'Request changes or follow up…')

  await userEvent.keyboard('{Enter}')
  await expect.element(button('Stop')).toBeVisible()
  await field.fill('Slower')
  await expect.element(button('Reject and revise')).toBeVisible()
  await userEvent.keyboard('{Enter}')
  expect(await answer).toMatchObject({ isApproved: false, note: 'Slower' })
  await expect.element(field).toHaveValue('')
})

test.each(['dark', 'light'])('the menus shut nobody out and give the focus back, %s', async (theme) => {
  document.documentElement.dataset.theme = theme
  const { field, button } = await openChatPage(createTestBridge())
  for (const [name, role] of [
    ['Add', 'menu'],
    ['Model', 'dialog'],
  ] as const) {
    await button(name).click()
    await expect.element(page.getByRole(role)).toBeVisible()
    expect(await accessibilityFindings()).toEqual([])
    await userEvent.keyboard('{Escape}')
    await expect.element(field).toHaveFocus()
  }
})

test('model and thinking are chosen by keyboard', async () => {
  const app = createTestBridge()
  const { field, button } = await openChatPage(app)
  await button('Model').click()
  await expect.element(page.getByRole('option', { name: 'GLM 5.3 Flash' })).toHaveFocus()
  await userEvent.keyboard('{Tab}{End}')
  await expect.element(page.getByRole('slider', { name: 'Thinking' })).toHaveAttribute('aria-valuetext', 'Deep')
  await userEvent.keyboard('{Home}{ArrowRight}{Shift>}{Tab}{/Shift}{ArrowDown}{ArrowDown}{Enter}')
  await expect.element(button('Model')).toHaveTextContent('Claude Opus 5.5Deep')
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard('Hello{Enter}')
  await expect
    .poll(() => app.asked('agent:run'))
    .toMatchObject([{ model: 'anthropic/claude-opus-5.5', effort: 'high' }])
})

test("a chat that is still in a model's memory asks before it goes to another", async () => {
  const app = createTestBridge()
  const { button, say } = await openChatPage(app)
  const run = await say('Open the door')
  const seenImages = [{ id: 'shot', mimeType: 'image/png' }]
  run.send(
    { type: 'tool-call', name: 'screen_capture', input: {}, toolUseId: 'look' },
    { type: 'tool-result', isError: false, preview: 'A door', toolUseId: 'look', seenImages },
    { type: 'context', tokens: 200_000 },
    DONE,
  )

  await button('Context 50%').click()
  await expect.element(page.getByText('200k / 400k (50%)')).toBeVisible()
  await userEvent.keyboard('{Escape}')

  const choose = async (model: string, keys: string, namesPictures = false) => {
    await button('Model').click()
    await page.getByRole('option', { name: model }).click()
    await expect.poll(() => document.querySelector('[role=listbox]')).toBeNull()
    const dialog = page.getByRole('alertdialog', { name: 'Switch model?' })
    await expect.element(dialog).toHaveTextContent('uses more of your plan.')
    expect(dialog.element().textContent?.includes('cannot read images')).toBe(namesPictures)
    await expect.element(button('Switch')).toHaveFocus()
    await userEvent.keyboard(keys)
    await expect.element(dialog).not.toBeInTheDocument()
    await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus()
  }
  await choose('GPT-6 Luna', '{Escape}')
  await choose('Orvane Lite', '{Shift>}{Tab}{/Shift}{Enter}', true)
  await expect.element(button('Model')).toHaveTextContent('GLM 5.3 Flash')
  await choose('GPT-6 Luna', '{Enter}')
  await expect.element(button('Model')).toHaveTextContent('GPT-6 Luna')
  expect(tasksOf(app)).toEqual(['Open the door'])

  await userEvent.keyboard('Close it')
  const heldEnter = new KeyboardEvent('keydown', { key: 'Enter', repeat: true, bubbles: true, cancelable: true })
  document.activeElement?.dispatchEvent(heldEnter)
  await userEvent.keyboard(' now{Enter}')
  await expect.poll(() => tasksOf(app)).toEqual(['Open the door', 'Close it now'])
})

test('a popover that asks for the impossible leaves the focus to the dialog that says so', async () => {
  const app = createTestBridge()
  const { button, say, change } = await openChatPage(app)
  const run = await say('Open the door')
  run.send({ type: 'assistant-text', text: 'It opens.' }, { type: 'context', tokens: 200_000 }, DONE)
  await change({ connStatus: 'waiting' })
  await button('Context 50%').click()
  await button('Compact now').click()
  await expect.element(page.getByRole('alertdialog', { name: 'Connect Roblox Studio' })).toBeVisible()
  await expect.element(button('Compact now')).not.toBeInTheDocument()
  await expect.poll(() => document.activeElement?.closest('[role=alertdialog]')).not.toBeNull()
})

test('the plus menu sets how the place looks, and keeps what the application refuses as it was', async () => {
  const app = createTestBridge()
  const stored: string[] = []
  app.answer({
    'agent:getPlaceCapabilities': () => stored.slice(),
    'agent:setPlaceCapability'({ skillId }) {
      if (skillId === 'ui-studded') return { ok: false, error: 'No such style' }
      stored.splice(0, 1, ...(skillId ? [skillId] : []))
      return { ok: true }
    },
  })
  const { button } = await openChatPage(app)
  const style = (name: string) => page.getByRole('menuitemcheckbox', { name })
  await button('Add').click()
  await style('Rounded').click()
  await expect.element(style('Rounded')).toBeChecked()
  await style('Studded').click()
  await expect.element(style('Rounded')).toBeChecked()
  await style('Rounded').click()
  await expect.element(style('Rounded')).not.toBeChecked()
  expect(stored).toEqual([])

  await style('Plan mode').click()
  await expect.element(button('Add. Plan mode is on')).toBeVisible()
})

test('a model that reads no pictures is given none', async () => {
  const { field, button } = await openChatPage(createTestBridge(), { defaultModel: 'stealth/cat-jam' })
  const refusal = page.getByText('This model cannot read images. Pick another model to attach one.')
  await button('Add').click()
  const attach = page.getByRole('menuitem', { name: 'Attach files (text-only model)' })
  // It goes away by itself, so somebody has to look while it is pressed.
  await Promise.all([expect.element(refusal).toBeVisible(), attach.click()])
  await field.click()
  await expect.element(refusal).not.toBeInTheDocument()

  field
    .element()
    .dispatchEvent(
      new DragEvent('drop', { dataTransfer: brought(picture('door.png')), bubbles: true, cancelable: true }),
    )
  await expect.element(refusal).toBeVisible()
  expect(attached()).toEqual([])
})
