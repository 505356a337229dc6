/*
 * Tests the shared controls in a real browser, with real focus, keys, pointer and layout. Controls
 * whose value belongs to their owner are wrapped in small components that hold it in state, or get
 * a mock that records what they report. Tooltips, the permission hint and the contrast theme
 * depend on timers, storage or browser settings that outlast a render, so those tests put back or
 * clear what they touch.
 */
import '../base/tokens.css'
import { useState } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { RunModeState } from '../base/run-mode.ts'
import { runModeState } from '../base/run-mode.ts'
import { Button, IconButton } from './button.tsx'
import { Segments } from './choice-group.tsx'
import { AlertDialog, Dialog } from './dialog.tsx'
import { Expand } from './expand.tsx'
import { TextField } from './field.tsx'
import { Menu, MenuItem } from './menu.tsx'
import { PermissionsControl } from './permissions-control.tsx'
import { ProgressBar } from './progress-bar.tsx'
import { ReviewCard } from './review-card.tsx'
import { middleEllipsis, ScriptPath } from './script-path.tsx'
import { SelectMenu } from './select-menu.tsx'
import { Switch } from './switch.tsx'
import { TooltipProvider } from './tooltip.tsx'

// The dismissed hint is kept in localStorage and would otherwise be missing in later tests.
beforeEach(() => localStorage.clear())

/**
 * Matches the whole accessible name, which can differ from the text: an icon button shows "+" but
 * is found by its label.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (label: string) => page.getByRole('textbox', { name: label })
const hasFocus = (name: string) => expect.element(button(name)).toHaveFocus()

/**
 * Holds the open state as an owner would, and provides the button that must get the focus back.
 */
function Opener({ Frame }: { Frame: typeof Dialog | typeof AlertDialog }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>Rename</Button>
      <Frame open={open} onOpenChange={setOpen} title="Rename project" actions={<Button>Save</Button>}>
        <TextField label="Name" />
      </Frame>
    </>
  )
}

// The last column tells whether a press outside closes the frame.
test.each([
  ['a dialog', Dialog, true],
  ['an alert dialog', AlertDialog, false],
] as const)('%s begins at its field and gives focus back', async (_, Frame, closesOutside) => {
  await render(<Opener Frame={Frame} />)
  await button('Rename').click()
  await expect.element(field('Name')).toHaveFocus()

  // The corner lies away from the frame. "force" skips the check that nothing covers the body,
  // which an open dialog may do.
  await userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true })
  // "$=dialog" matches the roles "dialog" and "alertdialog" alike. "data-open" leaves out a frame
  // that is still in the document while it closes.
  expect(document.querySelector('[role$=dialog][data-open]') === null).toBe(closesOutside)

  // The plain dialog is closed by now and must be opened again, so that Escape has something to
  // close in both rows.
  if (closesOutside) await button('Rename').click()
  await userEvent.keyboard('{Escape}')
  await expect.element(field('Name')).not.toBeInTheDocument()
  await hasFocus('Rename')
})

const MODELS = [
  { value: 'a', label: 'First', group: 'Fast' },
  { value: 'b', label: 'Second', group: 'Fast' },
  { value: 'c', label: 'Third', group: 'Strong' },
]

test('a select is chosen from by keyboard, also what it shows already', async () => {
  const chosen = vi.fn()
  // No option has this value, so the select shows the first one. The mock never changes the value,
  // which stays "unknown" throughout.
  await render(<SelectMenu kind="model" ariaLabel="Model" value="unknown" options={MODELS} onChange={chosen} />)
  await expect.element(button('Model')).toHaveTextContent('First')

  await userEvent.keyboard('{Tab}{Enter}')
  await expect.element(page.getByRole('menuitemradio', { name: 'First' })).toHaveAttribute('aria-checked', 'true')
  // "Model" is in the pattern so that a heading with the select's own name would be found and fail
  // the comparison.
  expect(
    page
      .getByRole('menu')
      .getByText(/^(Fast|Strong|Model)$/)
      .elements()
      .map((head) => head.textContent),
  ).toEqual(['Fast', 'Strong'])
  // The first option is highlighted and already shown, yet choosing it must still be reported.
  await userEvent.keyboard('{Enter}')
  await hasFocus('Model')

  await userEvent.keyboard('{Enter}{End}{Enter}')
  // The first call is the option that was shown already, the second the last one, reached with
  // End.
  await vi.waitFor(() => expect(chosen.mock.calls).toEqual([['a'], ['c']]))
})

test('a select hands focus on to where its owner wants it', async () => {
  await render(
    <>
      <SelectMenu
        kind="model"
        ariaLabel="Model"
        value="a"
        options={MODELS}
        onChange={() => {}}
        restoreFocus={() => document.querySelector('input')?.focus()}
      />
      <TextField label="Message" />
    </>,
  )
  await button('Model').click()
  await page.getByRole('menuitemradio', { name: 'Second' }).click()
  // Without restoreFocus the focus would go back to the select's button, as the test before shows.
  await expect.element(field('Message')).toHaveFocus()
})

test('a menu shows the whole of a long name', async () => {
  // One word of 145 characters, with no space at which it could break.
  const name = 'Untergrundbahnhofsbeleuchtung'.repeat(5)
  await render(
    <Menu trigger={<Button>Move</Button>}>
      <MenuItem>{name}</MenuItem>
    </Menu>,
  )
  await button('Move').click()
  const menu = page.getByRole('menu').element()
  // Content that sticks out sideways would make scrollWidth larger than clientWidth.
  expect(menu.scrollWidth).toBe(menu.clientWidth)
})

test('a tooltip names its button and goes with it', async () => {
  const buttons = (names: string[]) => (
    <TooltipProvider>
      {names.map((name) => (
        <IconButton key={name} label={name} shortcut="Ctrl+N">
          +
        </IconButton>
      ))}
    </TooltipProvider>
  )
  const { rerender } = await render(buttons(['New chat', 'Search']))
  await button('New chat').hover()
  // The label and the shortcut are separate parts of the tooltip, so their texts join without a
  // space.
  await expect.element(page.getByText('New chatCtrl+N')).toBeVisible()
  await button('Search').hover()
  await expect.element(page.getByText('SearchCtrl+N')).toBeVisible()

  // The pointer is still over "Search" when that button is taken away, so its tooltip cannot rely
  // on the pointer leaving.
  await rerender(buttons(['New chat']))
  await expect.element(page.getByText('Ctrl+N')).not.toBeInTheDocument()

  // Focus by keyboard opens the tooltip as well, and Escape closes it while the button keeps its
  // place.
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByText('New chatCtrl+N')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByText('Ctrl+N')).not.toBeInTheDocument()
})

test.each([
  ['before it has opened', 'removed', false],
  ['before it has opened', 'hidden', false],
  ['while it is open', 'hidden', true],
])('no tooltip is left when, %s, a key has %s its button', async (_, fate, isOpen) => {
  // "removed" takes the button out of the document, while "hidden" leaves it mounted inside a
  // hidden element. In neither case does the pointer move.
  const buttons = (isThere: boolean) => (
    <TooltipProvider>
      <div hidden={!isThere}>{(isThere || fate === 'hidden') && <IconButton label="Search">+</IconButton>}</div>
    </TooltipProvider>
  )
  // The mouse may still be where the test before has left it, and the button appear under it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Registered before anything is rendered, so the real timers come back even if the test fails.
  onTestFinished(() => void vi.useRealTimers())
  const { rerender } = await render(buttons(true))
  await button('Search').hover()
  // Lets the opening delay run out. In the other rows the clock stands still, so the tooltip is
  // still waiting to open.
  if (isOpen) await vi.advanceTimersByTimeAsync(1000)
  await expect.poll(() => page.getByText('Search').elements().length).toBe(isOpen ? 1 : 0)
  await rerender(buttons(false))
  // Gives an opening that is still pending the time to happen, which would show a tooltip without
  // its button.
  await vi.advanceTimersByTimeAsync(1000)
  await expect.poll(() => page.getByText('Search').elements()).toEqual([])
})

/**
 * The same button changes its label with each press, so a tooltip left open would at once name the
 * opposite action.
 */
function Toggle() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <TooltipProvider>
      <IconButton label={isOpen ? 'Hide panel' : 'Show panel'} onClick={() => setIsOpen(!isOpen)}>
        +
      </IconButton>
      <Button>Next</Button>
    </TooltipProvider>
  )
}

test('after a press, the tooltip does not show at once what the next press does', async () => {
  await render(<Toggle />)
  await button('Show panel').hover()
  await expect.element(page.getByText('Show panel')).toBeVisible()
  await button('Show panel').click()
  // The pattern fits both labels: neither the old tooltip nor one with the new label may show
  // while the pointer rests on the button.
  await expect.element(page.getByText(/panel/)).not.toBeInTheDocument()
  // Leaving the button and coming back makes its tooltip available again.
  await button('Next').hover()
  await button('Hide panel').hover()
  await expect.element(page.getByText('Hide panel')).toBeVisible()
})

/**
 * Feeds each change back as the new value, so that the next choice builds on the one before.
 */
function Permissions({ start, told }: { start: RunModeState; told: (state: RunModeState) => void }) {
  const [value, setValue] = useState(start)
  const change = (next: RunModeState) => {
    told(next)
    setValue(next)
  }
  return <PermissionsControl value={value} onChange={change} />
}

test('after "Run everything" is turned off, kinds are allowed one by one', async () => {
  const told = vi.fn()
  await render(<Permissions start={runModeState('all')} told={told} />)
  expect(page.getByRole('switch').elements()).toHaveLength(0)

  await button('Permissions').click()
  await page.getByRole('menuitemradio', { name: /Allowlist/ }).click()
  await page.getByRole('switch', { name: 'Assets' }).click()
  await page.getByRole('switch', { name: 'Edits' }).click()
  // Each call carries the whole new state, not just the difference. Leaving "all" starts with no
  // kinds, and each switch then adds its own.
  expect(told.mock.calls).toEqual([
    [{ kinds: [], allowAll: false }],
    [{ kinds: ['asset'], allowAll: false }],
    [{ kinds: ['asset', 'edit'], allowAll: false }],
  ])
})

const HINT = /^Allowlist asks each time/

/**
 * The defaults give a card that shows the hint: the mode is "ask" and the composer is empty.
 */
function Review({ start = runModeState('ask'), hasRevisionNote = false, told = () => {} }) {
  const [permissions, setPermissions] = useState(start)
  return (
    <ReviewCard
      ariaLabel="Proposed edit"
      icon={null}
      title="game.Main"
      approveLabel="Approve"
      disabled={false}
      permissionState={permissions}
      onPermissionChange={(next) => {
        // Told before the state changes, so a test can see what was already stored at that moment.
        told()
        setPermissions(next)
      }}
      onApprove={() => {}}
      onReject={() => {}}
      hasRevisionNote={hasRevisionNote}
    />
  )
}

test('the hint about permissions is there until it was dismissed', async () => {
  const first = await render(<Review />)
  await expect.element(page.getByText(HINT)).toBeVisible()
  await button('Dismiss').click()
  await expect.element(page.getByText(HINT)).not.toBeInTheDocument()
  // A new card has no state from the first, so only what was stored can keep the hint away.
  await first.unmount()
  await render(<Review />)
  expect(page.getByText(HINT).query()).toBeNull()
})

test('choosing "Run everything" on the card is as good as dismissing the hint', async () => {
  const seenWhenTold: unknown[] = []
  // Reads the storage during the callback. If the card stored its mark only afterwards, this would
  // record null.
  await render(<Review told={() => seenWhenTold.push(localStorage.getItem('tesselyn.reviewPermissionHintSeen'))} />)
  await button('Permissions').click()
  await page.getByRole('menuitemradio', { name: /Run everything/ }).click()
  expect(seenWhenTold).toEqual(['true'])
  await expect.element(page.getByText(HINT)).not.toBeInTheDocument()
})

test('a card that never showed the hint leaves it for later', async () => {
  await render(<Review start={runModeState('all')} />)
  expect(page.getByText(HINT).query()).toBeNull()
  // Nothing was shown, so nothing may be marked as seen, and the hint can still appear in another
  // mode.
  expect(localStorage.getItem('tesselyn.reviewPermissionHintSeen')).toBeNull()
})

test('words in the composer go with a rejection', async () => {
  const { rerender } = await render(<Review />)
  // The shortcut is part of the text but not of the accessible name, which is still exactly
  // "Approve".
  await expect.element(button('Approve')).toHaveTextContent('ApproveCtrl Enter')
  await rerender(<Review hasRevisionNote />)
  await expect.element(button('Reject & Revise')).toBeVisible()
  // The anchors rule out the shortcut. It is gone because confirmAction answers "hold" for such a
  // card while words are written, so the key would not approve.
  await expect.element(button('Approve')).toHaveTextContent(/^Approve$/)
})

test('a closed region is hidden from everybody', async () => {
  const { rerender } = await render(<Expand open={false}>Details</Expand>)
  // A region that has not been opened yet does not even have its content in the document. After
  // closing, the test asks only that it cannot be seen.
  expect(page.getByText('Details').query()).toBeNull()
  await rerender(<Expand open>Details</Expand>)
  await expect.element(page.getByText('Details')).toBeVisible()
  await rerender(<Expand open={false}>Details</Expand>)
  await expect.element(page.getByText('Details')).not.toBeVisible()
})

test('long paths lose their middle and keep their leaf', async () => {
  // 73 characters, one more than fits by default. The first 40, the ellipsis and the last 31 make
  // 72, so just the two b's are lost.
  const long = 'a'.repeat(40) + 'b'.repeat(2) + 'c'.repeat(31)
  expect(middleEllipsis(long)).toBe(`${'a'.repeat(40)}…${'c'.repeat(31)}`)
  // With a limit this small, the text is simply cut after 5 characters, without an ellipsis.
  expect(middleEllipsis('0123456789', 5)).toBe('01234')

  await render(<ScriptPath path="game.ServerScriptService.Main" />)
  const path = page.getByTitle('game.ServerScriptService.Main')
  // The path is drawn in parts, but together they must still read as the whole, with the leaf in
  // an element of its own.
  await expect.element(path).toHaveTextContent('game.ServerScriptService.Main')
  await expect.element(path.getByText('Main', { exact: true })).toBeVisible()
})

// Each row draws a control in two states that must not look alike.
test.each([
  ['a switch', (isOn: boolean) => <Switch checked={isOn} onChange={() => {}} />],
  ['a choice', (isOn: boolean) => <Segments label="" value={isOn ? 'a' : 'b'} options={MODELS} onChange={() => {}} />],
  ['how far a download is', (isFar: boolean) => <ProgressBar label="" value={isFar ? 90 : 10} />],
])("%s can be seen in a contrast theme of the system, which takes a control's ground away", async (_, draw) => {
  // The forced-colors setting is reached through the browser's debugging protocol, whose session
  // is given here just the one method that is used.
  const system = cdp() as unknown as { send(method: string, params: object): Promise<unknown> }
  const setContrast = (value: string) =>
    system.send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] })
  // An empty value ends the emulation. It is registered before the theme is turned on, so later
  // tests do not run in it even if this one fails.
  onTestFinished(async () => void (await setContrast('')))
  await setContrast('active')
  const { container, rerender } = await render(draw(false))
  const picture = () => page.elementLocator(container).screenshot({ base64: true, save: false })
  const off = await picture()
  await rerender(draw(true))
  // Compares whole pictures, since styles alone would not tell what the theme leaves visible. It
  // polls because the control may take a moment to show its new state.
  await expect.poll(picture).not.toBe(off)
})
