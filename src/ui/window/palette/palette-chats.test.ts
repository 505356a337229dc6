/*
 * Flattens two projects into one list and checks which titles a query leaves, and in which order.
 */
import { expect, test } from 'vitest'
import type { ChatGroup, ChatSummary } from '../../../shared/chats.ts'
import { matchingChats, paletteChats } from './palette-chats.ts'

const group = (projectName: string, chats: [title: string, updatedAt: number][]) =>
  ({
    projectName,
    chats: chats.map(([title, updatedAt]) => ({ id: title, title, updatedAt }) as ChatSummary),
  }) as ChatGroup

/**
 * Coins and Lava share the time 3, so the expected order also pins that chats of equal age keep
 * the order of their groups.
 */
const chats = paletteChats([
  group('Shop', [
    ['Open door', 1],
    ['Coins', 3],
  ]),
  group('Obby', [
    ['Lava', 3],
    ['Shop sign', 2],
  ]),
])

test.each([
  ['', ['Coins', 'Lava', 'Shop sign', 'Open door']],
  ['   ', ['Coins', 'Lava', 'Shop sign', 'Open door']],
  [' DOOR ', ['Open door']],
  ['shop', ['Coins', 'Shop sign', 'Open door']],
  ['open lava', []],
])('"%s" finds %j, the newest first', (query, titles) => {
  expect(matchingChats(chats, query).map(({ title }) => title)).toEqual(titles)
})
