/*
 * Checks the rules behind the rows of the sidebar with plain data and no rendering: how many chats
 * are shown and what the link below them says, when a new chat has a row of its own, and how names
 * and texts read.
 */
import { expect, test } from 'vitest'
import type { ChatGroup, ChatSummary } from '../../../shared/chats.ts'
import {
  defaultNewProjectName,
  deletedProjectText,
  displayChatTitle,
  showsDraftRow,
  visibleChats,
  withDraftGroup,
} from './chat-rows.ts'

/** Chats named after their place in the list, the newest first. */
const chats = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `${index + 1}`, updatedAt: -index }) as ChatSummary)

// With 20 chats and 5 more asked for, 12 + 5 = 17 are shown and the link offers the last 3. An
// active chat 15 stretches the first 12 to 15 but changes nothing once 17 are shown. An active
// chat 20 brings all into view with nothing extra asked for, so there is no link.
test.each([
  [12, 0, null, 12, undefined],
  [20, 0, null, 12, 'Show 5 more'],
  [20, 5, null, 17, 'Show 3 more'],
  [20, 10, null, 20, 'Show less'],
  [20, 0, '15', 15, 'Show 5 more'],
  [20, 5, '15', 17, 'Show 3 more'],
  [20, 0, '20', 20, undefined],
])('of %i chats, %i more asked for and chat %s active, %i are shown', (count, extra, active, shown, link) => {
  // The chats go in oldest first, so this holds only if `visibleChats` sorts them itself.
  const visible = visibleChats(chats(count).reverse(), extra, active)
  expect(visible.shown.map(({ id }) => Number(id))).toEqual(chats(shown).map(({ id }) => Number(id)))
  expect(visible.link?.label).toBe(link)
})

const group = (projectId: string, count: number) => ({ projectId, chats: chats(count) }) as ChatGroup

// The group holds the chats 1 to 3, so 2 counts as listed and 9 does not.
test.each([
  ['a new chat is active', { draftActive: true, activeChatId: null }, true],
  ['a listed chat is active', { activeChatId: '2' }, false],
  ['a chat that is not listed yet is active', { activeChatId: '9' }, true],
  ['nothing is listed yet', { activeChatId: '9', loading: true }, false],
  ['no chat is active', { activeChatId: null }, false],
])('the row of a new chat, when %s', (_, facts, shows) => {
  expect(showsDraftRow({ groups: [group('a', 3)], draftActive: false, loading: false, ...facts })).toBe(shows)
})

test('the project of a new chat is listed, if need be last', () => {
  const groups = [group('a', 1)]
  // `toBe` compares identity: a list that already has the project must come back as the same
  // array, not as a copy.
  expect(withDraftGroup(groups, 'a')).toBe(groups)
  expect(withDraftGroup(groups, 'unconnected').at(-1)).toEqual({
    projectId: 'unconnected',
    projectName: 'Unsorted',
    chats: [],
  })
})

test.each([
  [displayChatTitle('  Fix\n the \t door '), 'Fix the door'],
  [displayChatTitle(' \n'), 'New chat'],
  [deletedProjectText('Shop', 0), '“Shop” will be removed.'],
  [deletedProjectText('Shop', 1), '“Shop” will be removed. Its 1 chat moves to Unsorted.'],
  [deletedProjectText('Shop', 2), '“Shop” will be removed. Its 2 chats move to Unsorted.'],
  [defaultNewProjectName(' Corner Shop › Lobby '), 'Corner Shop'],
  [defaultNewProjectName('  '), 'New project'],
  [defaultNewProjectName(undefined), 'New project'],
])('reads %s', (text, expected) => {
  expect(text).toBe(expected)
})
