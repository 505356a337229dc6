import { type AgentEvent, isFromModel, type MidRunMessage, type RunRequest } from '../../shared/agent-events.ts'
import { refuse } from '../../shared/outcome.ts'
import type { PlanDocument } from '../../shared/plans.ts'
import type { ReviewEvent, ReviewRecord } from '../../shared/reviews.ts'
import type { Seeds } from '../demo/chats.ts'
import type { Answer, Run } from '../demo/runs.ts'
import { sampleEdit } from '../demo/sample-edit.ts'
import { createTestBridge, DONE } from './bridge-fixture.ts'
import { createHeldWire } from './held-wire-fixture.ts'

/** A run as the main process holds it. */
export interface ScriptedRun extends RunRequest {
  runId: string
  agent: Run
  /** While its start is still being decided: ends that, well or with an error. */
  settleStart?: (refusal?: string) => void
  /** Messages that were handed to it since the model was asked last. It reads the urgent ones first. */
  unheard: MidRunMessage[]
  /** All that it was told while it worked. */
  heard: MidRunMessage[]
  /** A page stores what happens in it. */
  isFollowed: boolean
}

const PLAN: PlanDocument = {
  planSummary: 'Bank',
  planDescription: 'A bank',
  planBody: '# Bank',
  planSteps: ['Safe', 'Door'],
}

/** The main process behind a page that is tried hard: nothing moves by itself, runs can be talked to, plans revised. */
export function createScriptedMain(seeds?: Seeds) {
  const app = createTestBridge(seeds)
  const runs = new Map<string, ScriptedRun>()
  const drafts = new Map<string, { planId: string } & PlanDocument>()
  /** The chats in which a proposal has switched plan mode on. */
  const startedByPlan = new Set<string>()
  let ids = 0
  const newId = (what: string) => `${what}-${++ids}`
  /** The runs in which the model has answered. */
  const answered = new Set<string>()
  app.tesselyn.onAgentEvent(({ runId, event }) => void (isFromModel(event) && answered.add(runId)))

  const emit = (runId: string, event: AgentEvent | ReviewEvent) => app.push('agent:event', { runId, event })

  /** While no page does so, the application stores what the agent has read. */
  function storeHeard({ chatId = '', heard }: ScriptedRun) {
    for (const { id, text } of heard) {
      void app.raw.invoke('chat:appendMessage', { chatId, clientId: id, role: 'user', text, midRun: true })
    }
  }

  function buildPlan(runId: string, chatId: string) {
    const draft = drafts.get(chatId)
    if (!draft) return
    drafts.delete(chatId)
    if (app.runs.isPlanning(chatId)) {
      app.runs.setPlanMode(chatId, false)
      emit(runId, { type: 'plan-mode', on: false })
    }
    emit(runId, { type: 'plan-approved', ...draft })
  }

  function discardPlan(chatId: string) {
    const draft = drafts.get(chatId)
    if (!draft) return
    drafts.delete(chatId)
    const runId = app.runs.pending(chatId)?.runId ?? newId('plan-discard')
    app.runs.discardPlan(chatId)
    emit(runId, { type: 'plan-discarded', planId: draft.planId })
    if (!startedByPlan.delete(chatId)) return
    app.runs.setPlanMode(chatId, false)
    emit(runId, { type: 'plan-mode', on: false })
  }

  const wire = createHeldWire(app.raw)
  const { openPage } = wire
  const main = Object.assign(wire, {
    chats: app.chats,
    runs,
    asked: app.asked,
    /** Answers these channels as the test wants. */
    answer: app.answer,
    undoRuns: app.runs.undoRuns,
    /** The messages that any agent has read while it worked. */
    heardIds: new Set<string>(),
    isStudioConnected: true,
    /** Otherwise the test decides each start. */
    startsAtOnce: true,
    emit,

    /** Before the model is asked it gets what the user said meanwhile. The last of it may still be on its way. */
    askModel(run: ScriptedRun, count = run.unheard.length) {
      const { runId, unheard, heard } = run
      if (unheard.length === 0) return
      const read = unheard.splice(0, count)
      emit(runId, { type: 'user-message-consumed', messageIds: read.map(({ id }) => id) })
      for (const message of read) {
        heard.push(message)
        main.heardIds.add(message.id)
      }
      if (!run.isFollowed) storeHeard(run)
    },

    cardOf: (chatId?: string) => app.runs.pending(chatId),
    isWaiting: (run: ScriptedRun) => app.runs.pending(run.chatId)?.runId === run.runId,
    park: (run: ScriptedRun, review: ReviewRecord = sampleEdit.review): Promise<Answer> =>
      run.agent.ask(newId('use'), review),
    async proposePlan(run: ScriptedRun): Promise<Answer> {
      const chatId = run.chatId ?? ''
      const draft = { planId: newId('plan'), ...PLAN }
      drafts.set(chatId, draft)
      if (app.runs.isPlanning(chatId)) startedByPlan.delete(chatId)
      else {
        startedByPlan.add(chatId)
        run.agent.setPlanMode(true)
      }
      run.agent.send({ type: 'plan-updated', ...draft })
      const answer = await main.park(run, { toolName: 'propose_plan', kind: 'plan', ...draft })
      if (answer.planApproved) buildPlan(run.runId, chatId)
      return answer
    },
    revisePlan({ runId, chatId = '' }: ScriptedRun) {
      const draft = drafts.get(chatId)
      if (!draft) return
      emit(runId, { type: 'plan-updated', ...draft })
      emit(runId, { type: 'plan-needs-build', ...draft })
    },
    /** A plan of the chat waits to be built. */
    hasPlan: (chatId = '') => drafts.has(chatId),
    isPlanning: (run: ScriptedRun) => app.runs.isPlanning(run.chatId),

    applyEdit({ agent }: ScriptedRun) {
      const toolUseId = newId('use')
      const { name, input, shortResult: preview, diffStat } = sampleEdit
      agent.send(
        { type: 'tool-call', name, input, toolUseId },
        { type: 'tool-result', isError: false, preview, diffStat, toolUseId },
      )
    },

    finish: ({ agent }: ScriptedRun, chainUuid = newId('chain')) => agent.send({ ...DONE, chainUuid }),
    loseStudio() {
      main.isStudioConnected = false
      app.setStudio({ connected: false, link: 'offline' })
    },
    findStudio() {
      main.isStudioConnected = true
      app.setStudio({ connected: true, link: 'live' })
    },
  })

  app.answer({
    'agent:run'(request) {
      const { runId = newId('run'), chatId } = request
      if (!main.isStudioConnected) {
        throw new Error('Studio is not connected. Open a place in Roblox Studio and try again.')
      }
      const run: ScriptedRun = {
        ...request,
        runId,
        agent: app.runs.start(runId, chatId),
        unheard: [],
        heard: [],
        isFollowed: true,
      }
      runs.set(runId, run)
      run.agent.signal.addEventListener('abort', () => {
        runs.delete(runId)
        run.settleStart?.()
      })
      if (main.startsAtOnce) return { runId }
      return new Promise((resolve, reject) => {
        run.settleStart = (refusal) => {
          run.settleStart = undefined
          if (refusal === undefined) return resolve({ runId })
          app.runs.withdraw(run.agent)
          reject(new Error(refusal))
        }
      })
    },
    'agent:joinRun'({ chatId }) {
      const run = [...runs.values()].find((one) => one.chatId === chatId)
      if (!run) return undefined
      run.isFollowed = true
      return { runId: run.runId, seq: 0, unread: [...run.unheard], isAnswered: answered.has(run.runId) }
    },
    'agent:injectMessage'({ runId, text, interrupt, messageId: id = newId('said') }) {
      const run = runs.get(runId)
      if (!run || run.settleStart || !text) return { injected: false }
      if (run.unheard.some((message) => message.id === id)) return { injected: true }
      if (interrupt) run.unheard.unshift({ id, text })
      else run.unheard.push({ id, text })
      return { injected: true }
    },
    'agent:approvePlanDraft'({ chatId }) {
      if (!drafts.has(chatId)) return refuse('no pending plan draft to approve')
      const card = app.runs.pending(chatId)
      if (card?.review.kind === 'plan') return app.runs.approve(card.toolUseID, { planApproved: true })
      buildPlan(newId('plan-draft'), chatId)
      return { ok: true }
    },
    'agent:discardPlanDraft': ({ chatId }) => discardPlan(chatId),
    'agent:setPlanMode'({ chatId, on }) {
      if (!on && app.runs.isPlanning(chatId)) discardPlan(chatId)
      app.runs.setPlanMode(chatId, on)
      return on
    },
  })
  return Object.assign(main, {
    openPage() {
      for (const run of runs.values()) {
        run.isFollowed = false
        storeHeard(run)
      }
      return openPage()
    },
  })
}

export type ScriptedMain = ReturnType<typeof createScriptedMain>
