import { expect, test } from 'vitest'
import type { PanelStatus } from '../../chat/panel-status.ts'
import {
  activeChatOf,
  busyChats,
  closeChat,
  firstPanels,
  giveChat,
  leaveInBackground,
  type PanelList,
  reportStatus,
  showChat,
  startNewChat,
  waitingChats,
} from './panels.ts'

const idle: PanelStatus = {
  busy: false,
  hasMoreToSend: false,
  holdsMessages: false,
  needsInput: false,
  isEmptied: false,
}
const busy = { ...idle, busy: true }

const report = (list: PanelList, chatId: string, status: PanelStatus) =>
  reportStatus(list, list.panels.find((panel) => panel.chatId === chatId)?.id ?? '', status)

/** The open chats in order, a new one as "new"; the one on screen in brackets. */
const look = ({ panels, activePanelId }: PanelList) =>
  panels.map(({ id, chatId }) => (id === activePanelId ? `[${chatId ?? 'new'}]` : (chatId ?? 'new'))).join(' ')

test('a chat has one panel, also when it began there as a new one', () => {
  const first = firstPanels()
  expect(first.activePanelId).toMatch(/^draft-\d+-[a-z0-9]{6}$/)
  expect(look(startNewChat(first))).toBe('[new]')

  const begun = giveChat(first, first.activePanelId, 'a')
  const both = showChat(begun, 'b')
  expect(look(both)).toBe('a [b]')
  expect(showChat(both, 'a')).toMatchObject({ activePanelId: first.activePanelId })
  expect(look(startNewChat(startNewChat(both)))).toBe('a b [new]')
})

test('a first message on its way is not mistaken for a free new chat', () => {
  const first = firstPanels()
  const { list } = reportStatus(first, first.activePanelId, { ...idle, hasMoreToSend: true })
  const second = leaveInBackground(list, list.activePanelId)
  expect(look(second)).toBe('new [new]')
  const { list: sending } = reportStatus(second, second.activePanelId, busy)
  expect(look(leaveInBackground(sending, sending.activePanelId))).toBe('new new [new]')
  expect(look(startNewChat(sending))).toBe('new new [new]')
})

test('a chat that was emptied closes once it is left', () => {
  const { list } = report(showChat(showChat(firstPanels(), 'a'), 'b'), 'b', { ...idle, isEmptied: true })
  expect(look(list)).toBe('new a [b]')
  expect(look(showChat(list, 'a'))).toBe('new [a]')
})

test('a chat left in the background keeps no other empty one', () => {
  const list = showChat(showChat(firstPanels(), 'a'), 'b')
  expect(look(leaveInBackground(list, 'b'))).toBe('a b [new]')
})

test.each([
  ['done', [busy, idle], true],
  ['still to send what is queued', [busy, { ...idle, hasMoreToSend: true }], false],
  ['done with the queue, too', [busy, { ...idle, hasMoreToSend: true }, busy, idle], true],
  ['waiting for an answer', [busy, { ...idle, needsInput: true }], false],
  ['idle all along', [idle], false],
])('a hidden chat that is %s', (_, reports, closes) => {
  const open = showChat(showChat(firstPanels(), 'a'), 'b')
  const results = reports.reduce(({ list }, status) => report(list, 'a', status), { list: open } as ReturnType<
    typeof reportStatus
  >)
  expect(results.finished?.chatId).toBe(closes ? 'a' : undefined)
  expect(look(results.list)).toBe(closes ? 'new [b]' : 'new a [b]')
  // On screen it stays, whatever it reports.
  expect(reports.reduce((list, status) => report(list, 'b', status).list, open).panels).toHaveLength(3)
})

test('a hidden chat whose next message waits for its place tells its end, and stays open for that message', () => {
  const open = showChat(showChat(firstPanels(), 'a'), 'b')
  const { list, finished } = report(report(open, 'a', busy).list, 'a', { ...idle, holdsMessages: true })
  expect([finished?.chatId, look(list)]).toEqual(['a', 'new a [b]'])
})

test.each([
  ['a hidden chat', 'a', undefined, 'new [b]'],
  ['the chat on screen', 'b', 'c', 'new a [c]'],
  ['the chat on screen, with another open', 'b', 'a', 'new [a]'],
  ['the last chat', 'b', undefined, '[new] a'],
])('after the deletion of %s', (_, deleted, next, expected) => {
  const open = showChat(showChat(firstPanels(), 'a'), 'b')
  expect(look(closeChat(open, deleted, next))).toBe(expected)
})

test('the list knows which chats work and which wait', () => {
  const open = showChat(showChat(firstPanels(), 'a'), 'b')
  const { list } = report(report(open, 'a', busy).list, 'b', { ...idle, needsInput: true, label: 'Build plan' })
  expect([busyChats(list), waitingChats(list), activeChatOf(list)]).toEqual([new Set(['a']), new Set(['b']), 'b'])
})
