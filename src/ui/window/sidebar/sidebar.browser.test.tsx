/*
 * Drives the sidebar in a real browser by its accessible names, by mouse and by keyboard. show()
 * renders it with two projects and returns change(), which renders it again with other props. The
 * actions do nothing but record their calls in the shared array done, so a list changes only when
 * a test passes new groups. Labels, focus and stored preferences are part of what is checked, and
 * renaming a button in the interface breaks tests here.
 */
import '../../base/tokens.css'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ChatGroup, ChatSummary } from '../../../shared/chats.ts'
import { DEFAULT_KEYBINDINGS } from '../../base/keybindings.ts'
import { readPref } from '../../base/prefs.ts'
import { TooltipProvider } from '../../controls/tooltip.tsx'
import { accessibilityFindings } from '../../testing/accessibility-fixture.ts'
import { Sidebar, type SidebarProps } from './sidebar.tsx'
import type { SidebarActions } from './sidebar-actions.ts'

// Open projects and seen errors are stored preferences, and would otherwise carry over from one
// test to the next.
beforeEach(() => localStorage.clear())

/** Chats of a project, the newest first, as their titles say. */
const group = (projectId: string, titles: string[], more: Partial<ChatGroup> = {}): ChatGroup => ({
  projectId,
  projectName: `Project ${projectId}`,
  places: [],
  chats: titles.map((title, index) => ({ id: title, title, projectId, updatedAt: 100 - index }) as ChatSummary),
  ...more,
})

/**
 * The calls of the actions in order, each as its name followed by its arguments. show() empties
 * it.
 */
const done: unknown[][] = []
/**
 * Answers every property name with a function that records the call, so a new action needs no
 * entry here.
 */
const actions = new Proxy({} as SidebarActions, {
  get:
    (_, name: string) =>
    (...args: unknown[]) =>
      void done.push([name, ...args]),
})

/**
 * Props given here hold for the whole test, those given to change() for that one render: the next
 * change() starts again from the first. By default Door of project a is on screen.
 */
async function show(props: Partial<SidebarProps> = {}) {
  done.length = 0
  const sidebar = (changes: Partial<SidebarProps> = {}) => (
    <TooltipProvider>
      <Sidebar
        groups={[group('a', ['Door', 'Coins']), group('b', ['Pets'])]}
        loading={false}
        activeChatId="Door"
        draftActive={false}
        busyChatIds={new Set()}
        needsInputChatIds={new Set()}
        expandProject={null}
        collapsed={false}
        activeProjectId="a"
        connectedPlace={{ key: 'place:1', name: 'Corner Shop › Lobby' }}
        unlinkedPlace={null}
        keybindings={{ ...DEFAULT_KEYBINDINGS }}
        actions={actions}
        {...props}
        {...changes}
      />
    </TooltipProvider>
  )
  const view = await render(sidebar())
  return { change: (changes: Partial<SidebarProps>) => view.rerender(sidebar(changes)) }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const item = (name: string) => page.getByRole('menuitem', { name, exact: true })
const field = () => page.getByRole('textbox')

test('a long name in Arabic is cut off at its end', async () => {
  const title = `قلعة${' كبيرة'.repeat(50)}`
  await show({ groups: [group('a', [title])] })
  const name = page.getByText(title).element()
  // Arabic runs from right to left, so the first letter stands at the right edge. It lies within
  // the element only if the overflow is cut off on the left, where the title ends.
  const firstLetter = document.createRange()
  firstLetter.setStart(name.firstChild as Text, 0)
  firstLetter.setEnd(name.firstChild as Text, 1)
  expect(firstLetter.getBoundingClientRect().right).toBeLessThanOrEqual(name.getBoundingClientRect().right + 1)
})

test('only the project in use is open at the start, and what the user opens stays open', async () => {
  // The stored choice must lose to project a, which holds the chat on screen.
  localStorage.setItem('tesselyn.sidebarExpandedProjects', '["b"]')
  await show()
  await expect.element(button('Coins')).toBeVisible()
  await expect.element(button('Pets')).not.toBeInTheDocument()

  await button('Project b').click()
  await expect.element(button('Pets')).toBeVisible()
  await button('Project a').click()
  await expect.element(button('Door')).toHaveAttribute('aria-current', 'page')
  await expect.element(button('Coins')).not.toBeInTheDocument()
  // Project a was open from the start and b was added, then a was closed by its click, which
  // leaves b.
  expect(readPref('sidebarExpandedProjects', [])).toEqual(['b'])
})

test('a project opens when it is asked for and when a new chat is started in it', async () => {
  const { change } = await show()
  await change({ expandProject: { projectId: 'b', nonce: 1 } })
  await expect.element(button('Pets')).toBeVisible()
  // With no active project the draft belongs to the chats of no project. No group for them is
  // given, so the sidebar has to add one and open it.
  await change({ activeChatId: null, draftActive: true, activeProjectId: null, groups: [] })
  await expect.element(button('Unsorted')).toHaveAttribute('aria-expanded', 'true')
  await expect.element(page.getByRole('listitem').filter({ hasText: 'New chat' })).toBeVisible()
})

test('a chat is renamed by keyboard, and focus comes back to it', async () => {
  await show()
  const rename = async (keys: string) => {
    await button('Chat options for Coins').click()
    await item('Rename').click()
    await expect.element(field()).toHaveFocus()
    await userEvent.keyboard(keys)
    await expect.element(button('Coins')).toHaveFocus()
  }
  await rename('Coin shop{Enter}')
  // Blanks alone and Escape both end the renaming without a call, so three rounds leave one entry.
  await rename('   {Enter}')
  await rename('Nothing{Escape}')
  expect(done).toEqual([['onRenameChat', 'Coins', 'Coin shop']])

  // A click elsewhere saves the typed name, and the rename has to come before the selection that
  // the same click causes.
  await button('Chat options for Coins').click()
  await item('Rename').click()
  await field().fill('Left behind')
  await button('Door').click()
  expect(done.slice(1)).toEqual([
    ['onRenameChat', 'Coins', 'Left behind'],
    ['onSelectChat', 'Door'],
  ])
})

test('an input method keeps its Enter', async () => {
  await show()
  await button('Project options').first().click()
  await item('Rename').click()
  // Browsers report key code 229 for a key that an input method is handling. Such an Enter belongs
  // to the text being composed and must not end the renaming.
  field()
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, bubbles: true }))
  await expect.element(field()).toHaveFocus()
  expect(done).toEqual([])
})

test('the list is walked by arrow keys, and a row that goes hands its focus on', async () => {
  const { change } = await show()
  await button('Door').click()
  // The rows are Project a, Door, Coins, Project b. The second step up stays on Project a, so two
  // steps down end on Coins; a list that wrapped round would end on Door.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowDown}{ArrowDown}')
  await expect.element(button('Coins')).toHaveFocus()
  // The right arrow goes from the chat to its options button, where Enter opens the menu.
  await userEvent.keyboard('{ArrowRight}{Enter}')
  await expect.element(page.getByRole('menuitem').first()).toHaveAttribute('data-highlighted')
  await item('Delete').click()
  await button('Delete').click()
  await expect.element(button('Chat options for Coins')).toHaveFocus()
  // The recorded deletion removed nothing, so the row goes only now, and the focus on it has to
  // pass to the next row.
  await change({ groups: [group('a', ['Door']), group('b', ['Pets'])] })
  await expect.element(button('Project b')).toHaveFocus()
})

test('the list is one tab stop, also after more of its rows were shown', async () => {
  const titles = Array.from({ length: 14 }, (_, i) => `Chat ${i}`)
  await show({ groups: [group('a', ['Door', ...titles]), group('b', ['Pets'])] })
  // The last button before the list. One Tab from here enters the list at the chat on screen, not
  // at its first row.
  button("What's new").element().focus()
  await userEvent.keyboard('{Tab}')
  await expect.element(button('Door')).toHaveFocus()
  // End reaches Project b, and the row above it is the one that shows more chats. Enter there
  // brings up Chat 13; Home and two steps right lead to the new chat button of Project a.
  await userEvent.keyboard('{End}{ArrowUp}{Enter}{Home}{ArrowRight}{ArrowRight}')
  await expect.element(button('Chat 13')).toBeVisible()
  await expect.element(button('New chat in Project a')).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(button('Customize')).toHaveFocus()
})

test('deleting asks first, and a menu offers only what is possible', async () => {
  await show({ unlinkedPlace: { key: 'place:1', name: 'Corner Shop' } })
  await button('Chat options for Coins').click()
  await item('Delete').click()
  await expect
    .element(page.getByRole('alertdialog'))
    .toHaveTextContent('“Coins” will be removed. This can’t be undone.')
  await button('Cancel').click()
  await expect.element(button('Chat options for Coins')).toHaveFocus()

  await button('Project options').first().click()
  await item('Delete project').click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('Its 2 chats move to Unsorted.')
  await button('Delete').click()
  // The call may come a moment after the click, so this is tried until it holds.
  await vi.waitFor(() => expect(done).toEqual([['onDeleteProject', 'a']]))

  await button('Project options').first().click()
  await item('Merge into').click()
  await item('Project b').click()
  await button('Project options').first().click()
  await item('Places').click()
  await item('Add Corner Shop').click()
  expect(done.slice(1)).toEqual([
    ['onMergeProject', 'a', 'b'],
    ['onLinkPlace', 'a'],
  ])
})

test('a lone project can be merged with none, and its chats moved nowhere', async () => {
  await show({ groups: [group('a', ['Door'])] })
  await button('Project options').click()
  // The menu has to be there before something is found missing in it: elements() does not wait,
  // and a menu not yet open would pass too.
  await expect.element(item('Rename')).toBeVisible()
  expect(page.getByText(/Merge into|Places/).elements()).toEqual([])
  await userEvent.keyboard('{Escape}')
  await button('Chat options for Door').click()
  await expect.element(item('Rename')).toBeVisible()
  expect(page.getByText('Move to project').elements()).toEqual([])
})

test('a new project is named after the open place, ready to be typed over', async () => {
  await show()
  await button('New project').click()
  // The place is called Corner Shop › Lobby, and only the part before the mark is suggested.
  await expect.element(field()).toHaveValue('Corner Shop')
  await userEvent.keyboard('{Enter}')
  expect(done).toEqual([['onCreateProject', 'Corner Shop']])

  await button('New project').click()
  await expect.element(field()).toHaveFocus()
  // The typed text replaces the suggestion instead of following it, which shows that the
  // suggestion was selected.
  await userEvent.keyboard('Obby ')
  await expect.element(field()).toHaveValue('Obby ')
  await userEvent.keyboard('{Escape}')
  await expect.element(button('New project')).toHaveFocus()
  expect(done).toHaveLength(1)
})

test('an error is marked until the chat was opened once, and again with the next one', async () => {
  // Builds new groups at each call, in which Coins, the second chat, failed at the given change.
  const failed = (updatedAt: number) => {
    const groups = [group('a', ['Door', 'Coins'])]
    Object.assign(groups[0]?.chats[1] ?? {}, { errored: true, updatedAt })
    return groups
  }
  const mark = page.getByRole('img', { name: 'Errored' })
  const { change } = await show({ groups: failed(50) })
  await expect.element(mark).toBeInTheDocument()
  await change({ groups: failed(50), activeChatId: 'Coins' })
  await expect.element(mark).not.toBeInTheDocument()
  // Door is on screen again, but 50 was stored as seen for Coins while it was open. The failure at
  // 60 below is later than that and gets its mark.
  await change({ groups: failed(50) })
  await expect.element(mark).not.toBeInTheDocument()
  await change({ groups: failed(60) })
  await expect.element(mark).toBeInTheDocument()
})

test('nobody is shut out, whatever the list holds', async () => {
  // Checked are chats that work and wait, then an empty list while it loads, then the dialog over
  // it.
  const { change } = await show({ busyChatIds: new Set(['Door']), needsInputChatIds: new Set(['Coins']) })
  expect(await accessibilityFindings('body')).toEqual([])
  await change({ groups: [], loading: true, activeChatId: null })
  expect(await accessibilityFindings('body')).toEqual([])
  await button('New project').click()
  expect(await accessibilityFindings('body')).toEqual([])
})
