/*
 * Runs the chat memories against the browser's own localStorage, emptied before each test. The
 * memories read their record anew at each call, so a test can plant damaged data in the storage
 * and see it at the next read.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  moveChatTexts,
  moveComposerDraft,
  readChecklistExpanded,
  readComposerDraft,
  readQueuedImageCounts,
  readQueuedMessages,
  writeChecklistExpanded,
  writeComposerDraft,
  writeQueuedMessages,
} from './chat-memory.ts'

beforeEach(() => localStorage.clear())

/**
 * Counts the preference events fired before `act` returns; later ones are missed because the
 * listener is gone.
 */
function writesDuring(act: () => void): number {
  const told = vi.fn()
  window.addEventListener('tesselyn-pref', told)
  act()
  window.removeEventListener('tesselyn-pref', told)
  return told.mock.calls.length
}

test('the drafts of the 30 chats written last are kept', () => {
  for (let chat = 0; chat < 30; chat += 1) writeComposerDraft(`c${chat}`, `draft ${chat}`)
  // The 30 places are full. Writing c0 again moves it to the end, which leaves c1 as the oldest
  // and the one that c30 pushes out.
  writeComposerDraft('c0', 'again')
  writeComposerDraft('c30', 'new')
  expect(['c0', 'c1', 'c2', 'c30'].map(readComposerDraft)).toEqual(['again', '', 'draft 2', 'new'])
})

test('the draft of the new chat moves to the chat that is made of it', () => {
  writeComposerDraft(undefined, 'build a door')
  writeComposerDraft('c1', 'old')
  moveComposerDraft(undefined, 'c1')
  expect([readComposerDraft(undefined), readComposerDraft('c1')]).toEqual(['', 'build a door'])
  // The new chat has no draft any more, and a move without a value must leave the target's draft
  // alone.
  moveComposerDraft(undefined, 'c1')
  moveComposerDraft('c1', 'c1')
  expect(readComposerDraft('c1')).toBe('build a door')
})

test('a queue that moves to another chat still knows which messages had images', () => {
  // An empty text is kept only while its image count is above zero, so the counts have to move
  // along with the queue.
  writeQueuedMessages('new-1', ['', 'like this'], [1, 2])
  moveChatTexts('new-1', 'c1')
  expect([readQueuedMessages('c1'), readQueuedImageCounts('c1')]).toEqual([
    ['', 'like this'],
    [1, 2],
  ])
})

test('what changes nothing is not written', () => {
  writeQueuedMessages('c1', ['one', 'two'])
  expect(writesDuring(() => writeComposerDraft('c1', ''))).toBe(0)
  expect(writesDuring(() => writeChecklistExpanded('c1', false))).toBe(0)
  expect(writesDuring(() => writeQueuedMessages('c1', ['one', 'two']))).toBe(0)
  expect(writesDuring(() => writeQueuedMessages(undefined, ['one']))).toBe(0)
  // One write, not two: the queue is dropped, but the image counts were empty already.
  expect(writesDuring(() => writeQueuedMessages('c1', []))).toBe(1)
  expect(readQueuedMessages('c1')).toEqual([])
})

test('damaged records read as empty and are replaced by the next write', () => {
  localStorage.setItem('tesselyn.composerDrafts', '7')
  // In c1 the number is no text and the empty text has no images, which leaves "a" and "b". The
  // value of c2 is no list and is rejected whole.
  localStorage.setItem('tesselyn.queuedMessages', '{"order":["c1",3],"queues":{"c1":["a","",3,"b"],"c2":"x"}}')
  expect(readComposerDraft('c1')).toBe('')
  expect([readQueuedMessages('c1'), readQueuedMessages('c2')]).toEqual([['a', 'b'], []])
  writeComposerDraft('c1', 'fresh')
  expect(readComposerDraft('c1')).toBe('fresh')
  // undefined and null both stand for the new chat and share one key.
  writeChecklistExpanded(undefined, true)
  expect(readChecklistExpanded(null)).toBe(true)
})
