import type { ReactNode } from 'react'
import { resolveTheme } from '../../base/appearance.ts'
import type { GalleryArea } from '../../gallery/area.ts'
import { useLook } from '../../gallery/look.ts'
import { call, result, row } from '../../testing/log-rows-fixture.ts'
import type { PlanListItem } from '../cards/plan-list.ts'
import { RightRailPanel } from './right-rail-panel.tsx'

const BODY = `The hinge moves to the edge of each door. Who touches it decides the side:

\`\`\`mermaid
flowchart LR
  A[Touched] --> B{Locked?}
  B -->|no| C[Open away]
  B -->|yes| D[Ask for the key]
\`\`\`

\`\`\`lua
door:open(if side > 0 then ANGLE else -ANGLE)
\`\`\`

Nothing changes in the lift.`

const plan: PlanListItem = {
  id: 'doors',
  summary: 'Doors that open away from the player',
  description: '',
  body: BODY,
  steps: ['Move the hinge to the edge', 'Open away from whoever touches the door', 'Let the vault ask for a key'],
  statuses: ['done', 'in_progress', 'blocked'],
  status: 'pending',
  createdAt: 0,
}
const broken = { ...plan, id: 'broken', status: 'discarded', body: '```mermaid\nflowchart LR\n  A --\n```' } as const

const agent = (description: string, more = {}) =>
  call('Agent', { description, prompt: 'Look at every door of the lobby and tell how it opens.', ...more })
const explorer = agent('map the doors', { subagent_type: 'explore' })
const builder = agent('build the vault’s lock')
const of = (id?: string) => ({ parentToolUseId: id, createdAt: Date.now() - 9000 })
const log = [
  row('user'),
  explorer,
  call('script_read', { target_file: 'game.Lobby.Door' }, of(explorer.toolUseId)),
  result('Fourteen doors, two of them locked.', {
    toolUseId: explorer.toolUseId,
    createdAt: explorer.createdAt + 65_000,
  }),
  { ...builder, createdAt: Date.now() - 12_000 },
  call('script_read', { target_file: 'game.Vault.Lock' }, of(builder.toolUseId)),
]

const nothing = () => {}

const Rail = (props: Partial<Parameters<typeof RightRailPanel>[0]>) => (
  <RightRailPanel
    tab="plan"
    plans={[]}
    disabled={false}
    theme={resolveTheme(useLook().appearance)}
    onBuild={nothing}
    onMention={nothing}
    log={[]}
    busy
    onStop={nothing}
    openDelegateRequest={null}
    {...props}
  />
)

const Frame = ({ children }: { children: ReactNode }) => (
  <div style={{ width: 480, maxWidth: '100%', border: '1px solid var(--border)' }}>{children}</div>
)

export const area: GalleryArea = {
  title: 'Right rail',
  cards: {
    'A plan that waits': (
      <Frame>
        <Rail plans={[plan]} />
      </Frame>
    ),
    'A plan that is built': (
      <Frame>
        <Rail plans={[{ ...plan, status: 'approved', body: '' }]} />
      </Frame>
    ),
    'A discarded plan with a broken diagram': (
      <Frame>
        <Rail plans={[broken]} />
      </Frame>
    ),
    'Several plans': (
      <Frame>
        <Rail
          plans={[
            { ...plan, status: 'approved' },
            { ...broken, summary: 'Doors that vanish' },
          ]}
        />
      </Frame>
    ),
    Subagents: (
      <Frame>
        <Rail tab="subagents" log={log} />
      </Frame>
    ),
    'One subagent': (
      <Frame>
        <Rail log={log} openDelegateRequest={{ id: explorer.id, nonce: 1 }} />
      </Frame>
    ),
    'One at work': (
      <Frame>
        <Rail log={log} openDelegateRequest={{ id: builder.id, nonce: 1 }} />
      </Frame>
    ),
    'No subagents': (
      <Frame>
        <Rail />
      </Frame>
    ),
  },
}
