/*
 * Shows the transcript in the states a turn can be in: finished, just begun, at work, streaming,
 * stopped, cut off, without an answer, and with a message sent in between. Each card passes a log
 * of fixture rows to Chat, which fills in the props that the card leaves out. What is still being
 * written does not come from the log but from a live store made by streaming.
 */
import type { GalleryArea } from '../../gallery/area.ts'
import { call, result, row, thought } from '../../testing/log-rows-fixture.ts'
import { createLiveStreamStore, type LiveTurnState } from '../live-stream.ts'
import type { LogEntry } from '../log-entry.ts'
import { PLANNING } from '../steps/live-status.ts'
import { type RenderLogOptions, Transcript } from './transcript.tsx'

const asked = (text: string) => row('user', text)
const read = (file: string) => [call('script_read', { target_file: `game.ServerScriptService.${file}` }), result()]
/**
 * A function, so that each card builds its own rows. It ends with a result and no closing words,
 * so a card decides by what it adds whether the turn has an answer.
 */
const work = () => [
  thought('The hinge sits in the middle of the door.'),
  ...read('Doors.DoorController'),
  ...read('Doors.Sounds'),
  row('assistant', 'The controller opens the door towards whoever touches it. I turn that around.'),
  call('edit_script', {
    target_file: 'game.ServerScriptService.Doors.DoorController',
    edits: [{ old_string: 'open(1)', new_string: 'open(-1)' }],
  }),
  result('Applied', { diffStat: { added: 1, removed: 1 } }),
]

const ANSWER =
  'The door opens away from whoever touches it now. Try it from both sides: the creak plays **once**, also when two players come at the same time.'

/**
 * The texts go into a new store, and the flags beside it must agree with them: an empty text
 * leaves its flag false. Thinking is given a start nine seconds back, so it looks under way.
 */
function streaming({ text = '', thinking = '' }): LiveTurnState {
  const store = createLiveStreamStore()
  store.setText(text)
  store.setThinking(thinking)
  return {
    store,
    hasText: text !== '',
    hasThinking: thinking !== '',
    thinkingStartedAt: thinking ? Date.now() - 9000 : undefined,
  }
}

/**
 * The card's props are spread last, so they win over the defaults, as agentBusy does.
 */
const Chat = ({ log, ...props }: Partial<RenderLogOptions> & { log: LogEntry[] }) => (
  <div style={{ maxWidth: 760 }}>
    <Transcript log={log} agentBusy={false} undoDisabled={false} onUndo={() => {}} waitingLive={PLANNING} {...props} />
  </div>
)

const question = 'Make the doors open away from the player'

export const area: GalleryArea = {
  title: 'Turns',
  cards: {
    'A finished turn': <Chat log={[asked(question), ...work(), row('assistant', ANSWER)]} />,
    'A turn that just began': <Chat agentBusy log={[asked(question)]} />,
    'At work': <Chat agentBusy log={[asked(question), ...work()]} />,
    Thinking: (
      <Chat agentBusy log={[asked(question), ...work()]} live={streaming({ thinking: 'What if two touch it?' })} />
    ),
    Writing: <Chat agentBusy log={[asked(question), ...work()]} live={streaming({ text: ANSWER.slice(0, 70) })} />,
    'Stopped by the user': (
      <Chat log={[asked(question), ...work(), call('Agent'), result('Run stopped'), row('system', 'Stopped')]} />
    ),
    'Cut off': <Chat log={[asked(question), ...work(), row('system', 'Stopped: Studio disconnected')]} />,
    'Without a last word': <Chat log={[asked(question), call('execute_luau'), result()]} />,
    'A message in between': (
      <Chat
        agentBusy
        log={[
          asked(question),
          ...work(),
          row('user', 'Keep the vault as it is', { midRun: true }),
          ...read('Vault.Lock'),
        ]}
      />
    ),
  },
}
