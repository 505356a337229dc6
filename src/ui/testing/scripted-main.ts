/*
 * Plays the main process in memory, with chats, runs, cards and plan drafts that handlers change
 * as a page asks. A request waits in `requests` until the test calls it; then `answer` logs it and
 * runs its handler, and the outcome waits in `answers`. Events take their own way through `news`.
 * The test plays the agent with the methods of `main`, which share their state with the handlers.
 * Open a page before emitting, since an event belongs to the page that is open at that moment.
 */
import { createTesselyn, type Tesselyn } from '../../bridge/tesselyn.ts'
import { typedWire } from '../../bridge/wire.ts'
import type { AgentEvent, AgentEventEnvelope, RunRequest } from '../../shared/agent-events.ts'
import type { Answer, Ask, RequestChannel } from '../../shared/channels.ts'
import type { ChatMessage, ChatRecord } from '../../shared/chats.ts'
import type { PlanDocument } from '../../shared/plans.ts'
import type {
  ApproveReviewOptions,
  ApproveReviewResult,
  PendingReview,
  PermissionKind,
  ReviewEvent,
  ReviewRecord,
} from '../../shared/reviews.ts'

/** A run as the main process holds it. */
export interface ScriptedRun extends RunRequest {
  /**
   * Required here, though a request may come without it: `agent:run` then makes one up.
   */
  runId: string
  /** While its start is still being decided: ends that, well or with an error. */
  settleStart?: (refusal?: string) => void
  /** Messages that were handed to it since the model was asked last. */
  unheard: string[]
  /** All that it was told while it worked. */
  heard: string[]
  /** Called when the card that it waits at is answered. */
  onAnswer?: (answer: ApproveReviewOptions | { rejected: string }) => void
}

type Handler<Channel extends RequestChannel> = (ask: Ask<Channel>) => Answer<Channel> | Promise<Answer<Channel>>
/**
 * A channel may be left out; a page that asks on it gets an error from `answer`.
 */
type Handlers = { [Channel in RequestChannel]?: Handler<Channel> }

/**
 * One loaded page. Its wire keeps hold of this object, so `isGone` silences whatever is still
 * queued for it.
 */
interface Page {
  isGone: boolean
  listeners: Map<string, Set<(news: unknown) => void>>
}

export const PLAN: PlanDocument = {
  planSummary: 'Bank',
  planDescription: 'A bank',
  planBody: '# Bank',
  planSteps: ['Safe', 'Door'],
}

export const EDIT_REVIEW: ReviewRecord = {
  toolName: 'mcp__orvane__edit_script',
  kind: 'edit',
  permission: 'edit',
  targetFile: 'game.Workspace.Door',
  isCreate: false,
  edits: [],
  oldSource: '',
  newSource: 'open()',
  diff: '+ open()',
}

/**
 * The main process as a page knows it: chats that are stored, runs that can be stopped and talked to, cards that wait.
 * Nothing moves by itself. Requests arrive in their order, and so do events; answers may take longer than events.
 */
export function createScriptedMain() {
  const chats = new Map<string, ChatRecord>()
  const runs = new Map<string, ScriptedRun>()
  const cards: PendingReview[] = []
  // Ids of the chats in which plan mode is on.
  const planModes = new Set<string>()
  // One draft for each chat, by chat id; a new proposal replaces it. Runs without a chat share the
  // key ''.
  const drafts = new Map<string, { planId: string } & PlanDocument>()
  const images = new Map<string, { data: string; mimeType: string }>()
  const policy = { kinds: [] as PermissionKind[], allowAll: false }
  /** Applied edits, the newest at the end. */
  let edits: string[] = []
  let ids = 0
  // All kinds of id share one counter: a chat and then a run become "chat-1" and "run-2". Ids
  // therefore depend on the order in which things are made.
  const newId = (what: string) => `${what}-${++ids}`

  let page: Page | undefined
  const requests: (() => void)[] = []
  const answers: (() => void)[] = []
  const news: (() => void)[] = []
  const log: { channel: RequestChannel; ask: unknown }[] = []

  const main = {
    chats,
    runs,
    cards,
    policy,
    planModes,
    /** Every request so far. */
    log,
    isStudioConnected: true,
    /** Otherwise the test decides each start. */
    startsAtOnce: true,
    /** Lets a request fail, before or after it was carried out. */
    failure: (_channel: RequestChannel): 'before' | 'after' | undefined => undefined,

    requests,
    answers,
    news,
    // Holds what was carried out, in that order. A request that still waits in `requests` is not
    // in it yet.
    asked: (channel: RequestChannel) => log.filter((one) => one.channel === channel).map(({ ask }) => ask),

    emit(runId: string, event: AgentEvent | ReviewEvent) {
      // The page is fixed now and the event copied now, but listeners are looked up on delivery. A
      // page opened later doesn't get this event, while a listener that the same page adds before
      // delivery does.
      const to = page
      const envelope: AgentEventEnvelope = structuredClone({ runId, event })
      news.push(() => {
        if (to?.isGone) return
        for (const tell of to?.listeners.get('agent:event') ?? []) tell(envelope)
      })
    },

    /** Before the model is asked it gets what the user said meanwhile. */
    askModel(run: ScriptedRun) {
      if (run.unheard.length === 0) return
      // The count has to be taken before `splice` empties the list. With two messages waiting the
      // page hears of 2, and both move to `heard`.
      main.emit(run.runId, { type: 'user-message-consumed', count: run.unheard.length })
      run.heard.push(...run.unheard.splice(0))
    },

    // Puts up a card and returns its id, without waiting. The answer comes through `onAnswer`, of
    // which a run holds one, so parking again replaces it.
    park(run: ScriptedRun, review: ReviewRecord, onAnswer: ScriptedRun['onAnswer'] = () => {}): string {
      const toolUseID = newId('use')
      run.onAnswer = onAnswer
      cards.push({ runId: run.runId, toolUseID, review })
      main.emit(run.runId, { type: 'review-requested', toolUseID, review })
      return toolUseID
    },
    proposePlan(run: ScriptedRun, onAnswer?: ScriptedRun['onAnswer']): string {
      const draft = { planId: newId('plan'), ...PLAN }
      // The draft outlives its card: rejecting the card or approving it with remarks alone leaves
      // the draft, and `agent:approvePlanDraft` can still build it.
      drafts.set(run.chatId ?? '', draft)
      main.emit(run.runId, { type: 'plan-updated', ...draft })
      return main.park(run, { toolName: 'propose_plan', kind: 'plan', ...draft }, onAnswer)
    },
    // Tells of the same draft again, under the same plan id and without a card. Does nothing once
    // the draft is built or discarded.
    revisePlan(run: ScriptedRun) {
      const draft = drafts.get(run.chatId ?? '')
      if (!draft) return
      main.emit(run.runId, { type: 'plan-updated', ...draft })
      main.emit(run.runId, { type: 'plan-needs-build', ...draft })
    },

    applyEdit(run: ScriptedRun) {
      const toolUseId = newId('use')
      const targetFile = 'game.Workspace.Door'
      const input = { target_file: targetFile, edits: [{ old_string: 'a', new_string: 'b' }] }
      // One entry for each edit, not for each run, so that a rollback can count them.
      edits.push(run.runId)
      main.emit(run.runId, { type: 'tool-call', name: 'mcp__orvane__edit_script', input, toolUseId })
      main.emit(run.runId, {
        type: 'tool-result',
        isError: false,
        preview: 'Applied 1 edit to game.Workspace.Door (+1/-1, ~2 diff lines).',
        diffStat: { targetFile, added: 1, removed: 1, editCount: 1 },
        toolUseId,
      })
    },
    edits: () => edits,
    /** The application was started anew. */
    forgetEdits: () => {
      edits = []
    },

    /** Takes the run's cards away and tells its end. */
    end(run: ScriptedRun, event: AgentEvent) {
      // The order matters to the page: first its cards are resolved as cancelled, then comes the
      // end itself. `onAnswer` is not called for these cards. A start that is still undecided
      // counts as having gone well, so the page's promise doesn't hang.
      runs.delete(run.runId)
      const isDisconnect = event.type === 'error' && event.reason === 'disconnect'
      // `filter` gives a list of its own, so taking cards out of `cards` inside the loop skips
      // none.
      for (const card of cards.filter(({ runId }) => runId === run.runId)) {
        cards.splice(cards.indexOf(card), 1)
        const reason = isDisconnect ? { reason: 'disconnect' as const } : {}
        main.emit(run.runId, { type: 'review-resolved', toolUseID: card.toolUseID, outcome: 'cancelled', ...reason })
      }
      main.emit(run.runId, event)
      run.settleStart?.()
    },
    finish: (run: ScriptedRun, chainUuid = newId('chain')) => main.end(run, { ...DONE, chainUuid }),
    stop: (run: ScriptedRun) => main.end(run, { type: 'stopped' }),
    loseStudio() {
      main.isStudioConnected = false
      // `end` deletes the run from the map during this loop, which a Map allows without skipping
      // the others.
      for (const run of runs.values()) {
        main.end(run, {
          type: 'error',
          message: 'Studio connection lost during this run; stopped. Focus Studio and send again.',
          reason: 'disconnect',
        })
      }
    },

    /** A page that is loaded takes the place of the one before, which hears nothing any more. */
    openPage(): Tesselyn {
      // What the old page had asked before can still be carried out, but its answer is dropped.
      // What it asks from now on isn't even queued, and that promise stays open.
      if (page) page.isGone = true
      const own: Page = { isGone: false, listeners: new Map() }
      page = own
      const wire = typedWire({
        invoke: (channel, ask) =>
          new Promise((resolve, reject) => {
            if (own.isGone) return
            // Copied when the page asks, so later changes to its object don't reach the waiting
            // request.
            const request = structuredClone(ask)
            requests.push(() => {
              // The answer joins the queue when the handler has finished, so a slow start can be
              // overtaken by later requests. The value is copied on release: a chat from
              // `chat:get` shows changes made up to then.
              answer(channel as RequestChannel, request).then(
                (value) => answers.push(() => own.isGone || resolve(structuredClone(value))),
                (error) => answers.push(() => own.isGone || reject(error)),
              )
            })
          }),
        send() {},
        on(channel, tell) {
          // Listeners of any channel are kept, but `emit` tells those of `agent:event` alone.
          const listeners = own.listeners.get(channel) ?? new Set()
          own.listeners.set(channel, listeners.add(tell))
          return () => listeners.delete(tell)
        },
      })
      return createTesselyn(
        wire,
        { invoke: async () => {}, send() {}, on: () => () => {} },
        { version: '1', platform: 'linux' },
      )
    },
  }

  // Gives the live record after the change, or undefined for an unknown chat, in which case
  // `change` isn't called.
  const chatOf = (chatId: string, change: (chat: ChatRecord) => void) => {
    const chat = chats.get(chatId)
    if (chat) change(chat)
    return chat
  }
  const changeMessage = (chatId: string, messageId: string, fields: Partial<ChatMessage>) =>
    chatOf(chatId, (chat) => {
      chat.messages = chat.messages.map((message) => (message.id === messageId ? { ...message, ...fields } : message))
    })

  const stopChat = (chatId: string) => {
    // A list of its own, as stopping takes runs out of the map.
    const own = [...runs.values()].filter((run) => run.chatId === chatId)
    for (const run of own) main.stop(run)
    return own.length > 0
  }

  // Takes the card away and tells the page, but leaves `onAnswer` to the caller. A card that is
  // already answered gives undefined, so a second answer changes nothing.
  function settle(toolUseID: string, outcome: 'approved' | 'rejected'): PendingReview | undefined {
    const card = cards.find((one) => one.toolUseID === toolUseID)
    if (!card) return undefined
    cards.splice(cards.indexOf(card), 1)
    main.emit(card.runId, { type: 'review-resolved', toolUseID, outcome })
    return card
  }

  function buildPlan(runId: string, chatId: string) {
    const draft = drafts.get(chatId)
    if (!draft) return
    drafts.delete(chatId)
    // `delete` is true if the mode was on, so the page hears of its end just in that case, and
    // before the approval.
    if (planModes.delete(chatId)) main.emit(runId, { type: 'plan-mode', on: false })
    main.emit(runId, { type: 'plan-approved', ...draft })
  }

  function approve(toolUseID: string, options: ApproveReviewOptions): ApproveReviewResult {
    const card = cards.find((one) => one.toolUseID === toolUseID)
    if (!card) return { ok: false, error: 'no pending review for that id' }
    // Checked before `settle`, so a refused answer leaves the card waiting and emits nothing.
    if (card.review.kind === 'plan' && !options.planApproved && !options.planFeedback) {
      return { ok: false, error: 'planApproved or planFeedback required' }
    }
    settle(toolUseID, 'approved')
    const run = runs.get(card.runId)
    // The plan's events are queued before `onAnswer` runs, so whatever the agent does in response
    // comes after them.
    if (options.planApproved) buildPlan(card.runId, run?.chatId ?? '')
    run?.onAnswer?.(options)
    return { ok: true }
  }

  function discardPlan(chatId: string) {
    const draft = drafts.get(chatId)
    if (!draft) return
    drafts.delete(chatId)
    // There may be a draft without a card, for instance after its card was rejected. The event
    // then goes out under a made-up run id.
    const card = cards.find(({ review, runId }) => review.kind === 'plan' && runs.get(runId)?.chatId === chatId)
    if (card) {
      settle(card.toolUseID, 'rejected')
      runs.get(card.runId)?.onAnswer?.({ rejected: 'discarded' })
    }
    main.emit(card?.runId ?? newId('plan-discard'), { type: 'plan-discarded', planId: draft.planId })
  }

  const handlers: Handlers = {
    'chat:create': (given) => {
      const chat: ChatRecord = {
        ...given,
        id: newId('chat'),
        title: 'New chat',
        createdAt: 0,
        updatedAt: 0,
        messages: [],
      }
      chats.set(chat.id, chat)
      return chat
    },
    'chat:get': ({ chatId }) => chats.get(chatId),
    'chat:appendMessage': ({ chatId, clientId = newId('message'), placeKey, placeName, ...message }) => {
      const chat = chats.get(chatId)
      if (!chat) return undefined
      // A repeated `clientId` finds the message already stored and keeps it as it was, so sending
      // again after a lost answer makes no duplicate. The returned record carries this one
      // message, not the whole chat.
      const stored = chat.messages.find(({ id }) => id === clientId) ?? {
        ...message,
        id: clientId,
        createdAt: Date.now(),
      }
      if (!chat.messages.includes(stored)) chat.messages = [...chat.messages, stored]
      if (message.role === 'user' && placeKey) Object.assign(chat, { placeKey, placeName })
      return { ...chat, messages: [stored] }
    },
    'chat:truncateFrom': ({ chatId, messageId }) =>
      chatOf(chatId, (chat) => {
        const at = chat.messages.findIndex(({ id }) => id === messageId)
        if (at < 0) return
        // The named message goes too: cutting a, b, c from b leaves a. An unknown id changes
        // nothing, and the session id stays as well.
        chat.messages = chat.messages.slice(0, at)
        chat.agentSessionId = undefined
      }),
    'chat:setAgentSessionId': ({ chatId, sessionId }) =>
      chatOf(chatId, (chat) => {
        chat.agentSessionId = sessionId ?? undefined
      }),
    'chat:setMessageChainUuid': ({ chatId, messageId, chainUuid }) => changeMessage(chatId, messageId, { chainUuid }),
    'chat:setMessageDurationMs': ({ chatId, messageId, durationMs }) =>
      changeMessage(chatId, messageId, { durationMs }),
    'chat:setPlanStatuses': ({ chatId, messageId, statuses }) =>
      changeMessage(chatId, messageId, { planStatuses: statuses }),
    'chat:setPlanDocument': ({ chatId, messageId, partial }) => changeMessage(chatId, messageId, partial),

    'agent:run'(request) {
      const { runId = newId('run'), chatId } = request
      if (!main.isStudioConnected) {
        throw new Error('Studio is not connected. Open a place in Roblox Studio and try again.')
      }
      // A chat has one run at a time. This comes after the connection check, so a refused start
      // stops nothing. Runs without a chat don't stop each other.
      if (chatId) stopChat(chatId)
      const run: ScriptedRun = { ...request, runId, unheard: [], heard: [] }
      runs.set(runId, run)
      if (main.startsAtOnce) return { runId }
      return new Promise((resolve, reject) => {
        // The run is already in `runs`, so it can be stopped while undecided. `settleStart` clears
        // itself first, which lets `agent:injectMessage` through and keeps `end` from settling
        // twice. A refusal removes the run without an event.
        run.settleStart = (refusal) => {
          run.settleStart = undefined
          if (refusal === undefined) return resolve({ runId })
          runs.delete(runId)
          reject(new Error(refusal))
        }
      })
    },
    'agent:stop'({ runId }) {
      // Without a run id every run is meant.
      const meant = [...runs.values()].filter((run) => !runId || run.runId === runId)
      for (const run of meant) main.stop(run)
      return { stopped: meant.length > 0 }
    },
    'agent:injectMessage'({ runId, text }) {
      const run = runs.get(runId)
      if (!run || run.settleStart || !text) return { injected: false }
      run.unheard.push(text)
      return { injected: true }
    },
    'agent:stopSubagent': () => ({ stopped: false }),
    'agent:getContextTokens': () => ({}),
    'agent:saveChatImage'(image) {
      const id = newId('image')
      images.set(id, image)
      return { ok: true, id, mimeType: image.mimeType }
    },
    'agent:loadChatImage'({ id }) {
      const image = images.get(id)
      return image ? { ok: true, ...image } : { ok: false }
    },

    'agent:getPendingReview': ({ chatId }) => cards.find(({ runId }) => runs.get(runId)?.chatId === chatId),
    'agent:approveReview': ({ toolUseID, ...options }) => approve(toolUseID, options),
    'agent:rejectReview'({ toolUseID, message = '' }) {
      const card = settle(toolUseID, 'rejected')
      if (card) runs.get(card.runId)?.onAnswer?.({ rejected: message })
    },
    'agent:approvePlanDraft'({ chatId }) {
      if (!drafts.has(chatId)) return { ok: false, error: 'no pending plan draft to approve' }
      buildPlan(newId('plan-draft'), chatId)
      return { ok: true }
    },
    'agent:discardPlanDraft': ({ chatId }) => discardPlan(chatId),
    'agent:getPlanMode': ({ chatId }) => planModes.has(chatId),
    'agent:setPlanMode'({ chatId, on }) {
      // Has to come before the mode is switched off below. With the mode already off, a draft
      // stays.
      if (!on && planModes.has(chatId)) discardPlan(chatId)
      if (on) planModes.add(chatId)
      else planModes.delete(chatId)
      return on
    },
    'agent:listChatPermissions': () => policy.kinds,
    'agent:getChatAllowAll': () => policy.allowAll,
    'agent:setChatPermissions': ({ kinds }) => {
      policy.kinds = kinds
      return kinds
    },
    'agent:setChatAllowAll': ({ enabled }) => {
      policy.allowAll = enabled
      return enabled
    },
    'agent:rollbackToRuns'({ runIds }) {
      // With edits of run-2, run-3 and run-2 again, rolling back run-2 leaves the one of run-3 and
      // reports 2.
      const left = edits.filter((runId) => !runIds.includes(runId))
      const rolledBack = edits.length - left.length
      edits = left
      return { ok: true, rolledBack }
    },
  }

  async function answer(channel: RequestChannel, ask: unknown): Promise<unknown> {
    // Logged ahead of both failures, so `asked` also shows requests that fail. "before" leaves the
    // state untouched; with "after" the handler's change stands although the page gets an error.
    log.push({ channel, ask })
    const failure = main.failure(channel)
    const handle = handlers[channel] as ((ask: unknown) => unknown) | undefined
    if (failure === 'before') throw new Error(`${channel} did not get through`)
    if (!handle) throw new Error(`${channel} is not part of this script`)
    const value = await handle(ask)
    if (failure === 'after') throw new Error(`${channel} was not answered`)
    return value
  }

  // `answer` looks the handler up for each request, so a test can replace an entry at any time.
  return Object.assign(main, { handlers })
}

export type ScriptedMain = ReturnType<typeof createScriptedMain>

/**
 * Stands below `finish`, which reads it when called, after the module has loaded. `finish` adds
 * the chain id.
 */
const DONE = {
  type: 'done',
  finalText: '',
  numTurns: 1,
  durationMs: 1000,
  usedTools: true,
  meter: {
    tokens: { input: 0, output: 0, cacheRead: 0, cacheCreation: 0, total: 0 },
    dollarsAuthoritative: null,
    dollarsSdkEstimate: null,
  },
} as const
