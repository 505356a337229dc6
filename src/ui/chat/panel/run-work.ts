import type { ActiveDurationTracker } from '../../../shared/active-time.ts'
import { normalizeTodoItems } from '../../../shared/checklist.ts'
import { fieldsOf } from '../../../shared/outside-data.ts'
import { type RowEvent, rowOfEvent } from '../../../shared/run-rows.ts'
import { bareToolName } from '../../../shared/tool-names.ts'
import { change } from '../../base/store.ts'
import { markToolSettled } from '../../transcript/steps/live-queue.ts'
import { liveActivityFromCall, liveActivityFromInputStart } from '../../transcript/steps/live-status.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { LiveText } from './live-text.ts'
import type { EventHandlers } from './run-events.ts'

export interface RunWorkOptions {
  log: ChatLog
  live: LiveText
  run: CurrentRun
  time: ActiveDurationTracker
}

const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0

/** Adds the agent's texts, thoughts and calls to the chat. */
export function createRunWork({ log, live, run, time }: RunWorkOptions) {
  function appendRow(event: RowEvent) {
    const { role, text, ...fields } = rowOfEvent(event)
    log.appendLog(role, text, fields)
  }

  function finishStep(event: RowEvent) {
    appendRow(event)
    run.show()
  }

  const clearChecklist = () => change(run.state, { activeChecklist: undefined })

  const events = {
    'text-start'() {
      live.startReply()
      run.show(false)
    },
    'text-delta'({ text }) {
      live.addReply(text)
      run.show(false)
    },
    'assistant-text'({ text, parentToolUseId }) {
      // Subagents may speak while the agent still writes.
      log.appendLog('assistant', text, { parentToolUseId, streamed: !parentToolUseId && live.takeReply() !== '' })
      run.show(false)
    },

    'thinking-start'() {
      live.startThought()
      run.show(false)
    },
    'thinking-delta'({ text }) {
      if (live.addThought(text)) run.show(false)
    },
    thinking({ text, durationMs, parentToolUseId }) {
      const { text: shown = '', startedAt } = parentToolUseId ? {} : live.takeThought()
      log.appendLog('thinking', text, {
        durationMs: startedAt === undefined ? durationMs : time.elapsed(startedAt),
        parentToolUseId,
        streamed: shown !== '',
      })
      run.show(false)
    },

    'stream-abandoned': live.clear,

    'tool-input-start'({ name }) {
      const tool = bareToolName(name)
      const activity = tool === 'activate_skill' ? undefined : liveActivityFromInputStart(tool)
      if (activity) run.show(activity)
    },
    'tool-call'(event) {
      const tool = bareToolName(event.name)
      if (!event.parentToolUseId) live.clear()
      appendRow(event)
      // The agent does not know a checklist from before a restart, so no event clears that one.
      if (tool === 'task_list' && isEmptyList(fieldsOf(event.input).items)) clearChecklist()
      const isQuiet = tool === 'propose_plan' || tool === 'activate_skill'
      run.show(isQuiet ? undefined : liveActivityFromCall(tool, event.input))
    },
    'tool-settled': ({ toolUseId }) => markToolSettled(toolUseId),
    'tool-result': finishStep,
    'ui-screenshot': finishStep,
    'ui-motion': finishStep,
    'suggest-next-steps': finishStep,
    'show-result': finishStep,
    'offer-action': appendRow,

    'checklist-set'({ items }) {
      change(run.state, { activeChecklist: normalizeTodoItems(items) })
      run.show()
    },
    'checklist-cleared': clearChecklist,
    waiting: ({ reason }) => change(run.state, { waitReason: reason }),
  } satisfies Partial<EventHandlers>

  return {
    events,
    /** Adds to the chat what the agent was writing when it was cut off. */
    keepPartialTexts() {
      const { text, startedAt } = live.takeThought()
      const thought = text.trim()
      const durationMs = startedAt === undefined ? 0 : time.elapsed(startedAt)
      if (thought) log.appendLog('thinking', thought, { durationMs, streamed: true })
      const reply = live.takeReply().trim()
      if (reply) log.appendLog('assistant', reply, { streamed: true })
    },
  }
}

export type RunWork = ReturnType<typeof createRunWork>
