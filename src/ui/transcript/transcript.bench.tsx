import '../shell/fonts.ts'
import '../shell/tokens.css'
import { createRoot } from 'react-dom/client'
import { createLiveStreamStore } from '../chat/live-stream.ts'
import type { LogEntry } from '../chat/log-entry.ts'
import { call, result, row, thought } from '../testing/log-rows.ts'
import { Transcript } from './turns/transcript.tsx'

/* The page that bench/transcript.ts measures. */

const ANSWER =
  'The door opens away from `Workspace.Door` now.\n\n- it creaks **once**\n- it closes by itself\n\n```lua\nopen(-1)\n```'

/** A turn of ten rows: a question, work in steps, an answer. */
const turn = (): LogEntry[] => [
  row('user', 'Make the next door open away from the player'),
  thought(),
  call('script_read', { target_file: 'game.ServerScriptService.Door' }),
  result(),
  call('script_grep', { query: 'Touched' }),
  result(),
  row('assistant', 'It opens towards the player. I turn it around.'),
  call('edit_script', { target_file: 'game.Door', edits: [{ old_string: 'a', new_string: 'b' }] }),
  result('Applied', { diffStat: { added: 1, removed: 1 } }),
  row('assistant', ANSWER),
]

const store = createLiveStreamStore()
const root = createRoot(document.getElementById('root') as HTMLElement)
const nothing = () => {}
let log: LogEntry[] = []

const painted = () =>
  new Promise<number>((done) => requestAnimationFrame(() => setTimeout(() => done(performance.now()))))

async function draw(agentBusy: boolean): Promise<number> {
  const start = performance.now()
  root.render(
    <div style={{ height: '100vh', overflow: 'auto' }}>
      <Transcript
        log={log}
        agentBusy={agentBusy}
        undoDisabled={agentBusy}
        onUndo={nothing}
        live={{ store, hasText: agentBusy, hasThinking: false }}
      />
    </div>,
  )
  return (await painted()) - start
}

const measures = {
  /** Milliseconds until a chat of this many rows is on screen. */
  open(rows: number) {
    log = Array.from({ length: rows / 10 }, turn).flat()
    return draw(false)
  },
  /** The longest time for which the window stood still until every turn of the chat was drawn. */
  async complete() {
    const turns = log.filter(({ kind }) => kind === 'user').length * 2
    const isComplete = () => document.querySelector('#root > div > div')?.childElementCount === turns
    let longest = 0
    for (let last = performance.now(); !isComplete(); ) {
      const now = await painted()
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest
  },
  close() {
    log = []
    return draw(false)
  },
  /** Milliseconds until one more step of a running turn is on screen. */
  step() {
    log = [...log, call('script_read', { target_file: 'game.Door' }), result()]
    return draw(true)
  },
  /** Milliseconds until one more word of a streaming answer is on screen. */
  async word() {
    const start = performance.now()
    store.setText(`${store.getText()} door`)
    return (await painted()) - start
  },
}
export type Measures = typeof measures
Object.assign(window, { measures })
