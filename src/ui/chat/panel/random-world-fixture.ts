import { vi } from 'vitest'
import { createChance } from '../../../shared/chance-fixture.ts'
import { BUILTIN_PICKER_MODELS } from '../../../shared/models.ts'
import type { ReviewRecord } from '../../../shared/reviews.ts'
import { readOutgoingTexts, rememberedNewChats } from '../../base/chat-memory.ts'
import { loadPage, stubPage } from '../../testing/page-globals-fixture.ts'
import { createScriptedMain, type ScriptedRun } from '../../testing/scripted-main-fixture.ts'
import {
  type ChatPanelEntry,
  firstPanels,
  giveChat,
  leaveInBackground,
  type PanelList,
  reportStatus,
  showChat,
  startNewChat,
} from '../../window/workspace/panels.ts'
import { type ChatController, createChatController } from './controller.ts'
import { createPageMemory } from './page-memory.ts'
import { deliver, flush, PICTURE } from './panel-fixture.ts'
import { panelStatusOf } from './panel-state.ts'

const WORD = /\bword\d+\b/g
const wordsIn = (text = ''): string[] => text.match(WORD) ?? []

const QUESTIONS: ReviewRecord = {
  toolName: 'ask_question',
  kind: 'questions',
  questions: [{ id: 'colour', prompt: 'Which colour?', options: [], allowMultiple: false }],
}

/**
 * A window with several chats, whose user, agents, Studio and connection do whatever comes to their mind. In a calm world
 * every call gets through, and the page stays.
 */
export function createWorld(seed: number, { isCalm = false } = {}) {
  stubPage()
  const chance = createChance(seed)
  const main = createScriptedMain()
  main.startsAtOnce = false
  const trace: string[] = []
  /** Words of the user that must be somewhere. */
  const words = new Set<string>()
  let written = 0
  /** How often each channel has worked since it last failed. */
  const calm = new Map<string, number>()

  let bridge = main.openPage()
  let memory = createPageMemory()
  let list: PanelList = firstPanels()
  /** All was quiet once since the page was loaded; nobody loads it twice within milliseconds. */
  let hasSettled = true
  /**
   * An agent was handed a queued message before the page knows that the chat's first one is stored. That takes some
   * milliseconds. A page that goes away just then gives the message back, although the agent will read it.
   */
  const isFirstMessageOvertaken = () =>
    rememberedNewChats().some((name) => readOutgoingTexts(name).some(({ id }) => id.startsWith('q-')))
  /** What the sidebar offers. */
  const listed = () =>
    [...main.chats.values()].flatMap(({ id, messages }) =>
      messages.some(({ role }) => role !== 'error' && role !== 'system') ? id : [],
    )
  const open = new Map<string, { panel: ChatController; close(): void }>()

  /** The place that Studio has open. */
  let placeKey = 'place:1'
  let isSignedOut = false
  /** Runs that began while the screen for the sign-in covered the chats. */
  const startedUnseen: string[] = []
  const knownRuns = new Set<string>()

  const inputs = () => ({
    connStatus: main.isStudioConnected ? ('connected' as const) : ('waiting' as const),
    placeKey,
    isGated: isSignedOut,
  })

  function openPanel({ id, chatId }: ChatPanelEntry) {
    const panel = createChatController({
      bridge,
      memory,
      panelId: id,
      chatId: chatId ?? undefined,
      onChatCreated: (created) => setList(giveChat(list, id, created)),
      onChatUpdated() {},
    })
    panel.update({
      ...inputs(),
      projectId: 'p',
      projectName: 'P',
      availableModels: BUILTIN_PICKER_MODELS,
      defaultModel: BUILTIN_PICKER_MODELS[0]?.id,
    })
    const end = panel.open()
    open.set(id, {
      panel,
      close() {
        open.delete(id)
        end()
      },
    })
  }

  function setList(next: PanelList) {
    list = next
    for (const [id, { close }] of open) if (!list.panels.some((entry) => entry.id === id)) close()
    for (const entry of list.panels) if (!open.has(entry.id)) openPanel(entry)
    for (const [id, { panel }] of open) panel.update({ panelActive: id === list.activePanelId })
  }
  setList(list)

  async function reload() {
    // What the old page has asked for is done long before the new one is there.
    for (let request = main.requests.shift(); request; request = main.requests.shift()) request()
    await flush()
    bridge = main.openPage()
    memory = createPageMemory()
    loadPage()
    open.clear()
    list = firstPanels()
    hasSettled = false
    setList(list)
  }

  const active = () => open.get(list.activePanelId)?.panel as ChatController
  /** These are no longer looked for: the user has given them up, or told them to the agent in another way. */
  const giveUp = (text = '') => {
    for (const word of wordsIn(text)) words.delete(word)
  }

  const step = (run: ScriptedRun) => {
    const { runId } = run
    if (run.settleStart) {
      if (chance.is(0.7)) return run.settleStart()
      if (chance.is(0.3)) {
        run.settleStart()
        return run.agent.send({ type: 'error', message: 'Studio is not connected.', reason: 'refused' })
      }
      return run.settleStart(chance.is(0.5) ? 'Sign in to start a run.' : 'The operation was aborted')
    }
    if (main.isWaiting(run)) return
    const acts = [
      () => main.askModel(run),
      () => main.askModel(run, 1),
      () => main.emit(runId, { type: 'session', sessionId: `session-${runId}` }),
      () => {
        main.emit(runId, { type: 'text-start' })
        main.emit(runId, { type: 'text-delta', text: 'Well' })
      },
      () => main.emit(runId, { type: 'assistant-text', text: 'Well then.' }),
      () => main.applyEdit(run),
      () => main.park(run).then(({ note }) => giveUp(note)),
      () =>
        main.park(run, QUESTIONS).then(({ answers = [] }) => answers.map(({ freeformText }) => giveUp(freeformText))),
      () =>
        main.isPlanning(run) &&
        !main.hasPlan(run.chatId) &&
        main.proposePlan(run).then(({ planFeedback }) => planFeedback && main.revisePlan(run)),
      () => main.finish(run),
      () => {
        run.agent.send({ type: 'error', message: 'API Error: 500', ...(chance.is(0.3) && { reason: 'no-progress' }) })
        if (chance.is(0.3)) main.emit(runId, { type: 'done' } as never)
      },
    ]
    chance.among(acts)?.()
  }

  /** Something changes of which all chats are told. */
  function changeAll(change: () => void) {
    change()
    for (const { panel } of open.values()) panel.update(inputs())
  }

  /** The application tells the chats first, and ends the runs then. */
  function signOut() {
    changeAll(() => {
      isSignedOut = true
    })
    for (const { agent } of [...main.runs.values()]) agent.send({ type: 'stopped' })
  }

  const queuedId = () => chance.among(active().get().queued)?.id ?? ''

  const acts: Record<string, [weight: number, act: () => unknown]> = {
    write: [
      10,
      () => {
        const word = `word${++written}`
        words.add(word)
        active().setInput(`${active().get().input} ${word}`)
      },
    ],
    send: [10, () => active().trySend()],
    'send and go on in a new chat': [
      2,
      () => active().trySend() && setList(leaveInBackground(list, list.activePanelId)),
    ],
    'attach a picture': [1, () => active().addAttachments([{ ...PICTURE, localId: `picture-${++written}` }])],
    stop: [3, () => active().stop()],
    retry: [
      5,
      () => {
        const { composerError, log, input } = active().get()
        const { retryTask = '', runId } = composerError ?? {}
        // A message that never started and that the user has put elsewhere since: now there will be two.
        if (!log.some((row) => row.runId === runId) && !input.includes(retryTask)) giveUp(retryTask)
        return active().retry()
      },
    ],
    compact: [1, () => active().compact()],
    'edit a queued message': [2, () => active().editQueued(queuedId())],
    'send a queued message now': [3, () => active().sendQueuedNow(queuedId())],
    'remove a queued message': [
      1,
      () => {
        const message = chance.among(active().get().queued)
        if (!message) return
        active().removeQueued(message.id)
        if (!active().get().queued.includes(message)) giveUp(message.text)
      },
    ],
    approve: [4, () => active().approve()],
    'type on a card with questions': [
      4,
      () => {
        const { review, mutating } = active().get()
        if (review?.review.kind !== 'questions' || mutating) return
        const word = `word${++written}`
        words.add(word)
        active().changeAnswers((sheet) => ({ ...sheet, typed: { colour: `${sheet.typed.colour ?? ''} ${word}` } }))
      },
    ],
    reject: [
      2,
      () => {
        giveUp(active().get().answers.typed.colour)
        return active().reject()
      },
    ],
    'build the plan': [3, () => active().approvePlanBuild()],
    'discard the plan': [1, () => active().discardPlan()],
    'switch plan mode': [2, () => active().togglePlanMode(!active().get().planMode)],
    undo: [
      2,
      () => {
        const { log } = active().get()
        const asked = chance.among(log.flatMap(({ kind }, i) => (kind === 'user' ? i : [])))
        if (asked === undefined) return
        active().askToUndo(asked)
        for (const { text } of log.slice(asked + 1)) giveUp(text)
        return active().undo()
      },
    ],
    'open a new chat': [2, () => setList(startNewChat(list))],
    'open a chat': [
      4,
      () => {
        const chat = chance.among(listed())
        if (chat) setList(showChat(list, chat))
      },
    ],
    'reload the page': [1, () => !isCalm && hasSettled && !isFirstMessageOvertaken() && reload()],
    'lose Studio': [1, () => main.isStudioConnected && changeAll(main.loseStudio)],
    'find Studio': [5, () => main.isStudioConnected || changeAll(main.findStudio)],
    'open another place': [
      1,
      () =>
        changeAll(() => {
          placeKey = placeKey === 'place:1' ? 'place:2' : 'place:1'
        }),
    ],
    'sign out': [1, signOut],
    'sign in': [
      5,
      () =>
        changeAll(() => {
          isSignedOut = false
        }),
    ],
    'let time pass': [4, () => vi.advanceTimersByTime(chance.among([20, 200, 600, 5000]) ?? 0)],
    'the agent works': [
      50,
      () => {
        const run = chance.among([...main.runs.values()])
        if (run) step(run)
      },
    ],
  }
  /** One thing arrives. Answers may take longer than events, and overtake each other. */
  function deliverOne() {
    const waiting = chance.among([main.requests, main.answers, main.news].filter(({ length }) => length > 0))
    if (waiting === main.answers && chance.is(0.2)) waiting.pop()?.()
    else waiting?.shift()?.()
  }

  const names = Object.entries(acts).flatMap(([name, [weight]]) => Array<string>(weight).fill(name))
  /** What can happen while the user sees nothing but the screen for the sign-in. */
  const unseenNames = names.filter((name) =>
    ['lose Studio', 'find Studio', 'open another place', 'sign in', 'let time pass', 'the agent works'].includes(name),
  )

  main.failure = (channel) => {
    // A call that fails is tried again, and gets through in the end.
    const calls = (calm.get(channel) ?? 0) + 1
    const fails = !isCalm && calls > 3 && chance.is(0.05)
    calm.set(channel, fails ? 0 : calls)
    if (!fails) return undefined
    // Nothing can fail any more once an agent has been handed a message.
    return channel !== 'agent:injectMessage' && chance.is(0.5) ? 'after' : 'before'
  }

  /** A chat tells its window a moment after the change. */
  function tellWindow() {
    for (const [id, { panel }] of open) setList(reportStatus(list, id, panelStatusOf(panel.get())).list)
  }

  async function calmDown() {
    for (let round = 0; round < 5; round += 1) {
      await deliver(main)
      vi.advanceTimersByTime(1000)
      tellWindow()
    }
    // What the last moments have set off.
    await deliver(main)
  }

  /** Opens every chat that a user could open, and looks for each word there. */
  async function findWords(): Promise<Record<string, string[]>> {
    await calmDown()
    for (const chat of listed()) setList(showChat(list, chat))
    setList(startNewChat(list))
    await deliver(main)

    const found = new Map([...words].map((word) => [word, [] as string[]]))
    const look = (place: string, text: string) => {
      for (const word of wordsIn(text)) found.get(word)?.push(place)
    }
    for (const [id, { panel }] of open) {
      const { chatId, input, queued, review, answers } = panel.get()
      if (panel !== active() && !(chatId && listed().includes(chatId))) continue
      look(`composer of ${id}`, input)
      if (review) look(`card of ${id}`, answers.typed.colour ?? '')
      for (const { text } of queued) look(`queue of ${id}`, text)
    }
    for (const { id, messages } of main.chats.values()) {
      for (const { role, text } of messages) if (role === 'user') look(`messages of ${id}`, text)
    }
    return Object.fromEntries([...found].filter(([, places]) => places.length !== 1))
  }

  return {
    trace,
    startedUnseen,
    async act() {
      const name = chance.among(isSignedOut ? unseenNames : names) ?? ''
      trace.push(name)
      for (const runId of main.runs.keys()) knownRuns.add(runId)
      // What the user has sent before is on its way already.
      const resting = [...open.values()].filter(({ panel }) => !panel.get().sending)
      for (const { panel } of resting) knownRuns.add(panel.get().activeRunId ?? '')
      const done = acts[name]?.[1]()
      if (name === 'reload the page') await done
      await flush()
      for (let left = chance.among([0, 0, 1, 2, 4, 8, 16]) ?? 0; left > 0; left -= 1) {
        deliverOne()
        await flush()
      }
      if (isSignedOut && name !== 'sign out') {
        const runIds = resting.flatMap(({ panel }) => panel.get().activeRunId ?? [])
        startedUnseen.push(...runIds.filter((runId) => !knownRuns.has(runId)))
      }
      hasSettled ||= main.requests.length + main.answers.length === 0
      tellWindow()
    },

    /** What the open chats show, and what the application knows, once all is quiet. */
    async views() {
      main.startsAtOnce = true
      for (const { settleStart } of main.runs.values()) settleStart?.()
      await calmDown()
      return [...open.values()].map(({ panel }) => {
        const { chatId, log, isLive, activeRunId, review, pendingPlanDraft, ...state } = panel.get()
        const run = [...main.runs.values()].find((one) => one.chatId === chatId)
        const stored = main.chats.get(chatId ?? '')?.messages ?? []
        return {
          shown: {
            runId: isLive ? activeRunId : undefined,
            card: review?.toolUseID,
            hasPlan: pendingPlanDraft !== undefined,
            rows: log
              .flatMap(({ id, kind, text }) => (kind === 'tool-result' || text.startsWith('Failed: ') ? [] : id))
              .sort(),
            isUnderWay: state.mutating || state.sending || state.isSaving || state.isInheriting,
            unread: log.flatMap(({ id, midRun }) => (midRun && !main.heardIds.has(id) ? id : [])),
          },
          known: {
            runId: run?.runId,
            card: chatId && main.cardOf(chatId)?.toolUseID,
            hasPlan: main.hasPlan(chatId),
            rows: stored.flatMap(({ id, role }) => (role === 'tool-result' || role === 'error' ? [] : id)).sort(),
            isUnderWay: false,
            unread: [],
          },
        }
      })
    },

    /** The words of the user that are nowhere or in several places, once all is quiet. */
    async misplaced(): Promise<Record<string, string[]>> {
      main.failure = () => undefined
      isSignedOut = false
      const found = await findWords()
      if (Object.keys(found).length > 0) return found
      await reload()
      return findWords()
    },
  }
}
