import { beforeEach, expect, test } from 'vitest'
import type { ChatRecord } from '../../shared/chats.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createChatStore } from './chat-store.ts'

const folder = testDataFolder()
const FILE = 'chat-history.json'
let time: number

beforeEach(() => {
  time = 0
})

const open = () => folder.keep(createChatStore({ dataFolder: folder.path(), now: () => ++time }))
const storedChats = async () => (await folder.json(FILE)).chats

/** A store with one chat that holds messages of these roles; their ids are "message-0", "message-1" and so on. */
async function chatWith(...roles: string[]) {
  const store = open()
  const { id } = await store.create({ projectId: 'doors', projectName: 'Doors' })
  for (const [at, role] of roles.entries()) {
    await store.appendMessage({ chatId: id, clientId: `message-${at}`, role, text: `text ${at}` })
  }
  return { store, id }
}

test('a message is stored as sent, titles its chat and brings it to the front', async () => {
  const { store, id } = await chatWith()
  await store.create({})
  const chat = await store.appendMessage({
    chatId: id,
    clientId: 'client-1',
    role: 'user',
    text: 'Make a door',
    placeKey: 'place:7',
    model: 'm',
  })
  expect(chat).toMatchObject({ title: 'Make a door', placeKey: 'place:7', updatedAt: 3 })
  expect(chat?.messages).toEqual([{ id: 'client-1', role: 'user', text: 'Make a door', createdAt: 3, model: 'm' }])
  expect((await store.list())[0]?.id).toBe(id)
  await store.flush()
  expect((await storedChats())[0]).toEqual(JSON.parse(JSON.stringify(chat)))
})

test('a message sent twice is stored once; an id that is none does not count', async () => {
  const { store, id } = await chatWith('user', 'assistant')
  await store.setMessageChainUuid(id, 'message-0', 'chain')
  const again = await store.appendMessage({ chatId: id, clientId: 'message-0', role: 'user', text: 'text 0' })
  expect(again?.messages.map((message) => message.id)).toEqual(['message-0'])
  expect((await store.get(id))?.messages).toHaveLength(2)
  const row = { ...again?.messages[0], chatId: id, clientId: 'message-9', role: 'user', text: 'Again' }
  const copied = (await store.appendMessage(row))?.messages.at(-1)
  expect(copied).toEqual({ id: 'message-9', role: 'user', text: 'Again', createdAt: time })
  for (const clientId of ['short', 'x'.repeat(81), 'with.dot', 'with blank']) {
    const chat = await store.appendMessage({ chatId: id, clientId, role: 'assistant', text: '' })
    expect(chat?.messages.at(-1)?.id).toHaveLength(36)
  }
})

test('what the agent does not know of the place is kept until it has been told, and told again after an undo', async () => {
  const { store, id } = await chatWith()
  const say = (run: string) =>
    store.appendMessage({ chatId: id, clientId: `message-${run}`, role: 'user', text: run, runId: run })
  const untold = async () => (await store.get(id))?.untoldChanges
  const made = { runId: 'b', made: ['a wall'], unknown: [] }
  const left = ['a door']

  await say('a')
  await say('b')
  await store.noteUntoldChanges(id, made)
  await say('c')
  await store.truncateFrom(id, 'message-c', { left, unknown: [] })
  expect(await untold()).toEqual([made, { left, unknown: [] }])

  await say('d')
  await store.markChangesTold(id, 'd')
  expect(await untold()).toBeUndefined()
  await store.truncateFrom(id, 'message-d')
  expect(await untold()).toEqual([made, { left, unknown: [] }])

  // The wall is part of this undo, so it is told once.
  await store.truncateFrom(id, 'message-b', { left: ['a wall'] })
  expect(await untold()).toEqual([{ left, unknown: [] }, { left: ['a wall'] }])
})

test('only a message that names its place moves the chat there', async () => {
  const { store, id } = await chatWith()
  const send = (placeKey?: string, placeName?: string) =>
    store.appendMessage({ chatId: id, role: 'user', text: 'Go', placeKey, placeName })
  await send('place:1', 'Doors')
  expect(await send('place:2')).toMatchObject({ placeKey: 'place:2', placeName: 'Doors' })
  expect(await send()).toMatchObject({ placeKey: 'place:2', placeName: 'Doors' })
})

test.each([
  [
    ['user', 'assistant'],
    ['user', 'assistant'],
  ],
  [
    ['user', 'tool-call'],
    ['user', 'tool-call', 'system'],
  ],
  [['user'], ['user', 'system']],
  [['error', 'system'], undefined],
])('a chat with %j is opened again with %j', async (roles, reopened) => {
  const { store, id } = await chatWith(...roles)
  expect((await store.get(id))?.messages).toHaveLength(roles.length)
  await store.flush()
  expect((await open().get(id))?.messages.map(({ role }) => role)).toEqual(reopened)
})

test('taking back messages also ends the agent session that remembers them', async () => {
  const { store, id } = await chatWith('user', 'assistant', 'user')
  await store.setAgentSessionId(id, ' session ')
  await store.setAgentSessionId(id, ' ')
  expect((await store.get(id))?.agentSessionId).toBeUndefined()
  await store.setAgentSessionId(id, ' session ')
  expect(await store.truncateFrom(id, 'no-such-message')).toMatchObject({ agentSessionId: 'session' })
  const chat = await store.truncateFrom(id, 'message-1')
  expect(chat?.agentSessionId).toBeUndefined()
  expect(chat?.messages.map((message) => message.id)).toEqual(['message-0'])
  expect((await store.truncateFrom(id, 'message-0'))?.messages).toEqual([])
})

test('what the page notes about a chat does not move it in the sidebar, and is stored once', async () => {
  const { store, id } = await chatWith('assistant')
  const { updatedAt } = (await store.get(id)) ?? {}
  const notes = [
    [() => store.setUnread(id, true), { unread: true }],
    [() => store.setMessageDurationMs(id, 'message-0', 7), { messages: [{ durationMs: 7 }] }],
    [() => store.setUnread(id, false), { unread: undefined }],
  ] as const
  for (const [note, noted] of notes) {
    const chat = await note()
    expect(chat).toMatchObject({ ...noted, updatedAt })
    expect(await note()).toBe(chat)
  }
})

test('a plan row takes only the fields it is given', async () => {
  const { store, id } = await chatWith('plan')
  await store.setPlanDocument(id, 'message-0', { planSummary: 'Doors', planBody: 'Long' })
  await store.setPlanStatuses(id, 'message-0', ['done'])
  const chat = await store.setPlanDocument(id, 'message-0', { planBody: undefined, planStatus: 'approved' })
  expect(chat?.messages[0]).toMatchObject({
    text: 'Doors',
    planBody: 'Long',
    planStatus: 'approved',
    planStatuses: ['done'],
  })
})

test.each([
  ['  Doors ', 'Doors'],
  ['   ', 'New chat'],
  ['x'.repeat(80), 'x'.repeat(80)],
  ['x'.repeat(81), `${'x'.repeat(80)}…`],
])('a chat renamed to %j', async (title, stored) => {
  const { store, id } = await chatWith()
  expect((await store.rename(id, title))?.title).toBe(stored)
})

test('chats follow their project, but never out of "Unsorted" by its key', async () => {
  const { store, id } = await chatWith()
  const unsorted = await store.create({})
  expect([await store.renameProject('doors', ' '), await store.moveChat(id, '', 'Nowhere')]).toEqual([0, false])
  expect(await store.renameProject('doors', 'Gates')).toBe(1)
  expect(await store.rekeyProject(['doors', 'unconnected', ' '], 'walls', 'Walls')).toBe(1)
  expect(await store.get(id)).toMatchObject({ projectId: 'walls', projectName: 'Walls' })
  expect(await store.get(unsorted.id)).toMatchObject({ projectId: 'unconnected', projectName: 'Unsorted' })
  expect(await store.moveChat(id, 'unconnected', 'Anything')).toBe(true)
  expect(await store.get(id)).toMatchObject({ projectId: 'unconnected', projectName: 'Unsorted' })
})

test('names that mean something to JavaScript are ordinary ids', async () => {
  const { store } = await chatWith()
  for (const projectId of ['__proto__', 'constructor', 'a/b/../c']) {
    const { id } = await store.create({ projectId })
    expect(await store.renameProject(projectId, 'Renamed')).toBe(1)
    expect(await store.delete(id)).toBe(true)
  }
  expect(await store.get('constructor')).toBeUndefined()
  expect(await store.delete('__proto__')).toBe(false)
})

test.each<[string, (whole: ChatRecord) => unknown, string[]]>([
  ['an entry that is none', () => null, []],
  ['a chat without messages', () => ({ id: 'other' }), []],
  [
    'a chat with damaged messages',
    ({ title: _, messages, ...whole }) => ({
      ...whole,
      id: 'other',
      messages: [7, { ...messages[0], createdAt: undefined }, ...messages],
    }),
    ['other: New chat, 2 messages'],
  ],
])('%s costs only what is damaged, and the file is kept before it is written again', async (_, damage, left) => {
  const { store, id } = await chatWith('user', 'assistant')
  await store.flush()
  const [whole] = await storedChats()
  const damaged = JSON.stringify({ version: 1, chats: [damage(whole), whole] })
  await folder.write(FILE, damaged)

  const reopened = open()
  const chats = (await reopened.list()).map((chat) => `${chat.id}: ${chat.title}, ${chat.messages.length} messages`)
  expect(chats).toEqual([...left, `${id}: text 0, 2 messages`])
  await reopened.rename(id, 'Door')
  await reopened.flush()
  const kept = (await folder.names()).find((name) => name.startsWith(`${FILE}.unreadable-`))
  expect(await folder.text(kept ?? '')).toBe(damaged)
  expect(await storedChats()).toHaveLength(chats.length)
})

test('a damaged byte costs one chat, not the history', async () => {
  const { store, id } = await chatWith('user', 'assistant')
  for (const text of ['one', 'two']) {
    const other = await store.create({})
    await store.appendMessage({ chatId: other.id, role: 'assistant', text })
  }
  await store.flush()
  await folder.write(FILE, (await folder.text(FILE)).replace('"one"', '"one'))
  const left = await open().list()
  expect(left.map(({ messages }) => messages[0]?.text)).toEqual(['two', 'text 0'])
  expect(left[1]?.id).toBe(id)
})

test.each([
  ['was cut off ends with a stop at the time of its last row', false, 'system'],
  ['came to its end with the result of a tool stays as it is', true, 'tool-result'],
])('after a restart a run that %s', async (_, hasEnded, role) => {
  const { store, id } = await chatWith('user', 'tool-call', 'tool-result')
  if (hasEnded) await store.setMessageChainUuid(id, 'message-0', 'end')
  await store.flush()
  expect((await open().get(id))?.messages.at(-1)).toMatchObject({ role, createdAt: 4 })
})

test('after a restart a plan that waited counts as unanswered, and a built one stays', async () => {
  const { store, id } = await chatWith('user')
  for (const planStatus of ['approved', 'pending'] as const) {
    await store.appendMessage({ chatId: id, role: 'plan', text: 'Bank', planStatus })
  }
  await store.flush()
  const { messages = [] } = (await open().get(id)) ?? {}
  expect(messages.map(({ planStatus, text }) => planStatus ?? text)).toEqual(['text 0', 'approved', 'unanswered'])
})

test.each([
  ['a remark', { role: 'assistant' }, 'system'],
  ['a compaction', { role: 'compaction', runId: 'second' }, 'system'],
  ['a turn that went on', { role: 'continuation', runId: 'second' }, 'system'],
  ['an error', { role: 'error' }, 'error'],
])('after a crash at %s the chat says once how its run ended', async (_, last, role) => {
  const { store, id: chatId } = await chatWith()
  await store.appendMessage({ chatId, clientId: 'opening', role: 'user', text: 'Hi', runId: 'first' })
  if ('runId' in last) await store.setMessageChainUuid(chatId, 'opening', 'end')
  await store.appendMessage({ chatId, text: 'text', ...last })
  await store.flush()
  expect((await open().get(chatId))?.messages.at(-1)?.role).toBe(role)
})
