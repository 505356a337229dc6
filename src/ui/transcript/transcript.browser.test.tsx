/*
 * Runs the transcript in a real browser, since much of what is checked here exists only after
 * layout: positions, heights, focus, scrolling and text direction. Most tests build a log from
 * fixture rows, render it through one helper and then render it again with a longer log or other
 * options, as a run would. Streaming text goes through a store instead and needs no new render.
 * Pictures and clips come from a bridge on `window`, which a test fills with just the members it
 * needs and which is emptied after each test.
 */
import '../base/fonts.ts'
import '../base/tokens.css'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { Tesselyn } from '../../bridge/tesselyn.ts'
import { TooltipProvider } from '../controls/tooltip.tsx'
import { call, result, row } from '../testing/log-rows-fixture.ts'
import { TranscriptCodeEditor } from './edits/transcript-code-editor.tsx'
import { createLiveStreamStore } from './live-stream.ts'
import type { LogEntry } from './log-entry.ts'
import { MessageBody } from './message/message-body.tsx'
import { UserMessage } from './message/user-message.tsx'
import { PanelMediaActiveContext } from './panel-context.ts'
import { type RenderLogOptions, Transcript } from './turns/transcript.tsx'

const chat = (log: LogEntry[], more: Partial<RenderLogOptions> = {}) => (
  <TooltipProvider>
    <Transcript log={log} agentBusy={false} undoDisabled={false} onUndo={() => {}} {...more} />
  </TooltipProvider>
)

/**
 * The cast lets a test leave out the rest of the bridge; a component that reads another member
 * finds it undefined.
 */
const give = (members: Partial<Tesselyn>) => {
  window.tesselyn = members as Tesselyn
}
afterEach(() => {
  window.tesselyn = undefined
})

/**
 * The first callback still runs before its frame is painted. By the second, that frame's layout
 * and scrolling have taken effect and can be measured.
 */
const twoFrames = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))

const asked = row('user', 'Open the door')
const edit = call('edit_script', {
  target_file: 'game.Workspace.Door.Open',
  edits: [{ old_string: 'open(1)', new_string: 'open(-1)' }],
})
const edited = result('Applied', { diffStat: { added: 1, removed: 1 } })

test('a settled turn is a line and an answer, and opens up into every step', async () => {
  await render(
    chat([asked, call('script_read'), result(), call('glob'), result(), edit, edited, row('assistant', 'It opens.')]),
  )
  // A locator is looked up anew at each use, so this one can be made before the diff exists.
  const diff = page.getByText('open(-1)')
  expect(page.getByText('Edited').query()).toBeNull()
  await page.getByRole('button', { name: /^Worked/ }).click()
  await expect.element(page.getByRole('button', { name: 'Explored a script, searched once' })).toBeVisible()
  // Opening the turn shows its steps but not yet the content of each: the edit has to be expanded
  // by itself.
  expect(diff.query()).toBeNull()
  await page.getByRole('button', { name: 'Expand Open' }).click()
  await expect.element(diff).toBeVisible()
  await page.getByRole('button', { name: /^Worked/ }).click()
  await expect.element(diff).not.toBeVisible()
})

test('a screen reader tells whose words these are, also when the user sent only a picture', async () => {
  const picture = { id: 'door', mimeType: 'image/png', previewUrl: 'data:,' }
  const pictureOnly = row('user', 'See the attached image(s).', { attachments: [picture] })
  await render(chat([pictureOnly, row('assistant', 'A door.')]))
  const wordsOf = (name: string) => page.getByRole('article', { name })
  // Only presence is asked for, since `data:,` holds no picture that could load.
  await expect.element(wordsOf('You').getByRole('img', { name: 'Attached' })).toBeInTheDocument()
  await expect.element(wordsOf('Orvane').getByText('A door.')).toBeVisible()
})

test('a text in Arabic runs to the left, to its full stop', async () => {
  const texts = [
    'افتح الباب.',
    '- اجمع العملات.',
    '1. `Workspace.Door` باب.',
    '## العنوان.',
    '| قيمة. |\n|---|\n| باب. |',
  ]
  await render(<MessageBody text={texts.join('\n\n')} />)
  // Takes the last child of each block, because the numbered item begins with a code element and
  // only the text behind it ends in the full stop.
  const stops = [...document.querySelectorAll('p, li, h4, th, td')].map((element) => {
    const words = [...element.childNodes].at(-1) as Text
    const leftOf = (at: number) => {
      const range = document.createRange()
      range.setStart(words, at)
      range.setEnd(words, at + 1)
      return range.getBoundingClientRect().left
    }
    // In a line that runs to the left, the full stop lies left of the letter before it. Were the
    // block laid out from left to right, the stop would end up at the right edge.
    return leftOf(words.length - 1) < leftOf(words.length - 2)
  })
  // One paragraph, two list items, a heading, a header cell and a body cell. The full count also
  // catches a block that was not rendered as its own element.
  expect(stops).toEqual([true, true, true, true, true, true])
})

test('an edit of a script with Windows line ends is shown line by line', async () => {
  await render(<TranscriptCodeEditor value={'--- game.Door\n  a = 1\r\n- b = 2\r\n+ b = 3\r\n  c = 4'} highlightDiff />)
  const lines = [...document.querySelectorAll('pre > [data-kind]')].map(({ textContent }) => textContent)
  // The first line is the `--- game.Door` head. The others must have lost their markers as well as
  // the carriage return, which would otherwise stay before the line feed.
  expect(lines.slice(1)).toEqual(['a = 1\n', 'b = 2\n', 'b = 3\n', 'c = 4\n'])
})

test('only what changed is drawn again while a run streams', async () => {
  const store = createLiveStreamStore()
  const live = { store, hasText: true, hasThinking: false }
  const log = [asked, edit, edited, row('assistant', 'Half way.')]
  const screen = await render(chat(log, { agentBusy: true, live }))
  // The element itself is kept, to tell later whether the row was left alone or replaced by an
  // equal one.
  const rowBefore = page.getByRole('button', { name: 'Expand Open' }).element()

  let changes: Node[] = []
  const observer = new MutationObserver((records) => changes.push(...records.map(({ target }) => target)))
  observer.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true })
  store.setText('The door')
  store.setText('The door opens **aw')
  await expect.element(page.getByText('The door opens **aw')).toBeVisible()
  // A change is reported with the node it happened in. Any container above the streamed message
  // would have a text that begins with the user's question, so this fails as soon as more than the
  // message is touched.
  expect(changes.every((node) => node.textContent?.startsWith('The door'))).toBe(true)

  changes = []
  await screen.rerender(chat([...log, call('script_read', {}, { createdAt: Date.now() })], { agentBusy: true }))
  await expect.element(page.getByText('Reading')).toBeVisible()
  // Being the same element is not enough, as its attributes or children could still have been
  // rewritten; the next check rules that out.
  expect(page.getByRole('button', { name: 'Expand Open' }).element()).toBe(rowBefore)
  expect(changes.some((node) => rowBefore.contains(node))).toBe(false)
  observer.disconnect()
})

test('what the agent says once more is not written a second time', async () => {
  const store = createLiveStreamStore()
  const live = { store, hasText: true, hasThinking: false }
  store.setText('The door opens')
  await render(chat([asked, edit, edited, row('assistant', 'The door opens.')], { agentBusy: true, live }))
  await expect.element(page.getByText('The door opens')).toBeVisible() // Two of them would fail.
  // As soon as the stream says more than the stored answer it counts as new text and has to
  // appear.
  store.setText('The door opens, untested')
  await expect.element(page.getByText('The door opens, untested')).toBeVisible()
})

test('a long chat opens at its end, and its reader keeps the place while the rest is drawn above', async () => {
  // 300 questions with an answer each, enough that the end is on screen well before the beginning
  // is drawn.
  const log = Array.from({ length: 300 }, (_, i) => [row('user', `Ask ${i}`), row('assistant', `Answer ${i}`)]).flat()
  const scroller = document.body.appendChild(document.createElement('div'))
  scroller.style.cssText = 'height: 400px; overflow: auto'
  // Not rendered by the test's own means, which would wait for all of it.
  const root = createRoot(scroller)
  root.render(chat(log))
  await expect.element(page.getByText('Answer 299')).toBeInTheDocument()
  // The reader first goes to the very end and then 300 pixels up, so that the place to keep is
  // neither the top nor the bottom of the scroller.
  scroller.scrollTop = scroller.scrollHeight
  await twoFrames()
  scroller.scrollBy(0, -300)
  await twoFrames()
  // Whatever lies in the middle of the 400 pixel window stands for the line being read. Its
  // distance from the top must stay the same although the turns added above make the content
  // taller.
  const read = document.elementFromPoint(100, 200)
  const place = read?.getBoundingClientRect().top ?? 0

  await expect.element(page.getByText('Ask 0', { exact: true })).toBeInTheDocument()
  await twoFrames()
  expect(read?.getBoundingClientRect().top).toBeCloseTo(place, 0)
  // Far turns can be found, but go without their buttons.
  expect(page.getByRole('button', { name: 'Copy', exact: true }).elements().length).toBeLessThan(50)
  // This root is unknown to the rendering helper, so the test has to unmount it and remove its
  // container itself.
  root.unmount()
  scroller.remove()
})

test('a turn keeps its last line in place from the first wait to the first words', async () => {
  const live = { store: createLiveStreamStore(), hasText: false, hasThinking: false }
  const waitingLive = { statusKey: 'planning', lead: 'Planning', detail: 'next moves…' }
  const screen = await render(chat([asked], { agentBusy: true, waitingLive }))
  // Measures the block around the words. The match is exact so that "Read" does not find
  // "Reading".
  const topOf = (text: string) =>
    page.getByText(text, { exact: true }).element().closest('div')?.getBoundingClientRect().top
  const planning = topOf('Planning') ?? 0
  await screen.rerender(chat([asked], { agentBusy: true, live: { ...live, thinkingStartedAt: Date.now() } }))
  // Each stage is compared with the first one, not with the one before, so small shifts cannot add
  // up unnoticed. With 0 digits the difference has to stay below half a pixel.
  expect(topOf('Thinking')).toBeCloseTo(planning, 0)
  const reading = call('script_read', { target_file: 'game.Main' }, { createdAt: Date.now() })
  await screen.rerender(chat([asked, reading], { agentBusy: true }))
  expect(topOf('Reading')).toBeCloseTo(planning, 0)
  await screen.rerender(chat([asked, reading, result('ok')], { agentBusy: true, live: { ...live, hasText: true } }))
  expect(topOf('Read')).toBeCloseTo(planning, 0)
})

test('a change that waits for the user is not shown as done', async () => {
  // The call has no result yet and its id is named as parked; this alone must turn its wording
  // from a finished edit into a wait.
  const parked = { parkedActionToolUseId: edit.toolUseId }
  const screen = await render(chat([asked, edit], parked))
  await expect.element(page.getByText('Waiting for you')).toBeVisible()
  expect(page.getByText('Edited').query()).toBeNull()
  await screen.rerender(chat([asked, edit, edited], { agentBusy: true }))
  await expect.element(page.getByText('Edited')).toBeVisible()
})

test('of several changes that wait at once, none is shown as done before its turn', async () => {
  const create = call('create_instance', { name: 'Sign' })
  const log = [asked, create, call('execute_luau'), edit]
  const screen = await render(chat(log, { agentBusy: true, parkedActionToolUseId: create.toolUseId }))
  await expect.element(page.getByText('Waiting for you')).toBeVisible()
  // None of the three calls has a result, and only the first is named as parked. The two behind it
  // must not claim to be done or running either.
  expect(page.getByText(/Created|Ran|Edited|Running/).query()).toBeNull()
  await screen.rerender(chat([...log, result('Sign', { toolUseId: create.toolUseId })], { agentBusy: true }))
  await expect.element(page.getByText('Created')).toBeVisible()
  // "Running" is allowed now and does not match "Ran": with the first call answered, the next one
  // may have begun.
  expect(page.getByText(/Ran|Edited/).query()).toBeNull()
})

test('a long prompt opens and closes, by button, by click and by keyboard', async () => {
  await render(<UserMessage text={'one\ntwo\nthree\nfour\nfive'} />)
  const words = page.getByText('five')
  const height = () => words.element().closest('[data-expanded]')?.clientHeight ?? 0
  const closed = height()
  await page.getByRole('button', { name: 'Show full prompt' }).click()
  expect(height()).toBeGreaterThan(closed)
  // A click on the words closes the prompt too, back to exactly the height it had at first.
  await words.click()
  expect(height()).toBe(closed)
  await userEvent.tab()
  await userEvent.keyboard(' ')
  // The button changes its name from "Show full prompt" to "Collapse" but must keep the focus, or
  // a keyboard user would lose the place.
  await expect.element(page.getByRole('button', { name: 'Collapse' })).toHaveFocus()
  expect(height()).toBeGreaterThan(closed)
})

test('a short prompt has nothing to open', async () => {
  await render(<UserMessage text={'one\ntwo\nthree'} />)
  expect(page.getByRole('button').query()).toBeNull()
})

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='

test('pictures come with their chat, and one that is gone takes no other along', async () => {
  give({
    // Covers both ways to have no picture: `lost` rejects and `gone` resolves to null. The other
    // ids get the pixel.
    getUiScreenshotDataUrl: async (id) => {
      if (id === 'lost') throw new Error('disk')
      return id === 'gone' ? null : PIXEL
    },
  })
  const seenImages = ['a', 'lost', 'gone', 'b'].map((id) => ({ id, mimeType: 'image/png' }))
  const log = [
    asked,
    call('visual_check'),
    result('seen', { seenImages }),
    row('ui-screenshot', 'Lobby', { screenshotId: 'lost' }),
    row('ui-screenshot', '', { screenshotId: 'a' }),
  ]
  const inPanel = (isActive: boolean) => (
    <PanelMediaActiveContext value={isActive}>{chat(log, { agentBusy: true })}</PanelMediaActiveContext>
  )
  const screen = await render(inPanel(true))
  const seen = page.getByRole('img', { name: 'What the agent saw' })
  // Of the four ids only `a` and `b` have a picture, and neither failure may keep these two from
  // showing.
  await expect.element(seen).toHaveLength(2)
  await expect.element(page.getByText('Screenshot unavailable')).toBeVisible()
  await page.getByRole('button', { name: 'UI screenshot' }).click()
  await expect.element(page.getByRole('button', { name: 'Close image' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('button', { name: 'Close image' })).not.toBeInTheDocument()

  await page.getByRole('button', { name: 'UI screenshot' }).click()
  // An inactive panel must drop every image from the document, the enlarged one included. Once it
  // is active again the pictures return, but the enlarged view stays closed.
  await screen.rerender(inPanel(false))
  await expect.element(seen).toHaveLength(0)
  expect(document.images).toHaveLength(0)
  await screen.rerender(inPanel(true))
  await expect.element(seen).toHaveLength(2)
  expect(page.getByRole('button', { name: 'Close image' }).query()).toBeNull()
})

test('a clip of several pictures moves until it is paused', async () => {
  // The fragment gives each frame its own address while the picture stays the same, so the `src`
  // tells which frame is shown.
  const frames = Array.from({ length: 3 }, (_, i) => `${PIXEL}#${i}`)
  give({ getMotionFrameDataUrls: async () => frames })
  await render(chat([asked, row('ui-motion', 'Door', { motionId: 'm' })], { agentBusy: true }))
  const shown = () => page.getByRole('img', { name: 'Door' }).element().getAttribute('src')
  await expect.poll(shown).toBe(frames[1])
  await page.getByRole('button', { name: 'Pause GIF' }).click()
  await expect.element(page.getByRole('button', { name: 'Play GIF' })).toBeVisible()
})

test('a clip that cannot be read says so', async () => {
  give({ getMotionFrameDataUrls: () => Promise.reject(new Error('disk')) })
  await render(chat([asked, row('ui-motion', 'Door', { motionId: 'm' })], { agentBusy: true }))
  await expect.element(page.getByText('GIF unavailable')).toBeVisible()
})

test('code cannot look different from what it does', async () => {
  // U+202E makes the text after it run from right to left, so code could read differently from how
  // it executes. It has to appear as a visible label instead.
  await render(<MessageBody text={'```\nif isAdmin \u202e then\n```'} />)
  await expect.element(page.getByText('if isAdmin [U+202E] then')).toBeVisible()
})

test('copying says that it was done', async () => {
  // The spy replaces the real write, so the test needs no clipboard permission.
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await render(
    <TooltipProvider>
      <MessageBody text={'```lua\nprint(1)\n```'} />
    </TooltipProvider>,
  )
  // It says so for a moment only.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Registered at once, so that the real timers come back even when an assertion below fails.
  onTestFinished(() => void vi.useRealTimers())
  await page.getByRole('button', { name: 'Copy' }).click()
  expect(copied).toHaveBeenCalledWith('print(1)')
  await vi.waitFor(() => expect(page.getByText('Copied').query()).toBeVisible())
})
