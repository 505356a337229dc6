import type { AgentEvent } from '../../../shared/agent-events.ts'
import type { TodoItem } from '../../../shared/plans.ts'
import type { Run } from '../runs.ts'

/** What a script is told about the message that it answers. */
export interface ScriptOptions {
  task: string
  /** Scripts may be changed without a card. */
  mayEditUnasked: boolean
  isTooShortToCompact: boolean
}

interface StageOptions {
  /** Stretches the script's times. */
  slow: number
  sessionId: string
}

interface Ending {
  input: number
  output: number
  dollars: number
  turns: number
  durationMs?: number
  usedTools?: boolean
  finalText?: string
}

type Result = Extract<AgentEvent, { type: 'tool-result' }>

/** Chunks of a few words that join to the text. */
export function chunksOf(text: string, wordsPerChunk = 4): string[] {
  const words = text.split(' ')
  const starts = words.map((_, at) => at).filter((at) => at % wordsPerChunk === 0)
  return starts.map((at) => {
    const isLast = at + wordsPerChunk >= words.length
    return words.slice(at, at + wordsPerChunk).join(' ') + (isLast ? '' : ' ')
  })
}

/** The events that stream one text or thought. */
export const streamed = (kind: 'text' | 'thinking', text: string, durationMs = 0): AgentEvent[] => [
  { type: `${kind}-start` },
  ...chunksOf(text).map((chunk) => ({ type: `${kind}-delta`, text: chunk }) as const),
  kind === 'text' ? { type: 'assistant-text', text } : { type: kind, text, durationMs },
]

export type ChecklistSteps = readonly (readonly [content: string, activeForm: string])[]

/** The checklist with this many items completed and the next one in progress. */
export const checklistAt = (steps: ChecklistSteps, done: number): TodoItem[] =>
  steps.map(([content, activeForm], at) => ({
    content,
    activeForm,
    status: at < done ? 'completed' : at === done ? 'in_progress' : 'pending',
  }))

/** The timing and event helpers that a script is written with. */
export function createStage(run: Run, { slow, sessionId }: StageOptions) {
  const startedAt = Date.now()

  const stage = {
    run,
    runId: run.id,
    send: run.send,
    wait: run.wait,
    pause: (ms: number) => run.wait(ms * slow),
    /** Waits until this time after the run's start. */
    at: (ms: number) => run.wait(startedAt + ms * slow - Date.now()),
    begin: () => run.send({ type: 'session', sessionId }),

    say: (text: string) => run.send(...streamed('text', text)),
    think: (text: string, durationMs: number) => run.send({ type: 'thinking', text, durationMs }),
    call: (toolUseId: string, name: string, input: unknown, parentToolUseId?: string) =>
      run.send({ type: 'tool-call', name, input, toolUseId, parentToolUseId }),
    result: (toolUseId: string, preview: string, more: Partial<Result> = {}) =>
      run.send({ type: 'tool-result', isError: false, preview, toolUseId, ...more }),
    /** One of the pictures in `public/__film/`. */
    show: (screenshotId: string, label: string) =>
      run.send({ type: 'ui-screenshot', label, screenshotId, mimeType: 'image/jpeg' }),
    fail: (toolUseId: string, preview: string) => stage.result(toolUseId, preview, { isError: true }),

    end({ input, output, dollars, turns, durationMs = 1, usedTools = true, finalText = '' }: Ending) {
      run.send({
        type: 'done',
        finalText,
        meter: {
          tokens: { input, output, total: input + output, cacheRead: 0, cacheCreation: 0 },
          dollarsAuthoritative: dollars,
          dollarsSdkEstimate: dollars,
        },
        numTurns: turns,
        durationMs,
        usedTools,
      })
    },
  }
  return stage
}

export type Stage = ReturnType<typeof createStage>
