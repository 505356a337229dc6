import type { AgentEvent } from '../../../shared/agent-events.ts'
import type { Run } from '../runs.ts'

const WORDS_IN_PIECE = 4
/** The pace of a quick model. */
const PIECE_MS = 90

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

/** Pieces of a few words that together give the text. */
export function piecesOf(text: string): string[] {
  const words = text.split(' ')
  const starts = words.map((_, at) => at).filter((at) => at % WORDS_IN_PIECE === 0)
  return starts.map((at) => {
    const isLast = at + WORDS_IN_PIECE >= words.length
    return words.slice(at, at + WORDS_IN_PIECE).join(' ') + (isLast ? '' : ' ')
  })
}

/** What a script needs to tell its run. */
export function createStage(run: Run, { slow, sessionId }: StageOptions) {
  const startedAt = Date.now()

  const stage = {
    run,
    runId: run.id,
    send: run.send,
    wait: run.wait,
    pause: (ms: number) => run.wait(ms * slow),
    /** Until this time after the run's start. */
    at: (ms: number) => run.wait(startedAt + ms * slow - Date.now()),
    begin: () => run.send({ type: 'session', sessionId }),

    async say(text: string) {
      run.send({ type: 'text-start' })
      for (const piece of piecesOf(text)) {
        run.send({ type: 'text-delta', text: piece })
        await run.wait(PIECE_MS)
      }
      run.send({ type: 'assistant-text', text })
    },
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
