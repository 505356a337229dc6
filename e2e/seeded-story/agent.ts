// A model that does whatever the seed says. Each of its changes adds one thing to the place, under a name of its own.
import type { Chance } from '../../src/shared/chance-fixture.ts'
import type { ModelRequest, Turn } from '../../stand-ins/model/model.ts'

/** A message that ends with this is only answered. */
export const QUESTION = 'what do you remember?'

const call = (tool: string, input: Record<string, unknown>) => ({ name: `mcp__orvane__${tool}`, input })

const CHANGES = [
  (name: string) => call('create_instance', { parent_path: 'Workspace', class_name: 'Folder', name }),
  (name: string) =>
    call('edit_script', {
      target_file: `game.ReplicatedStorage.${name}`,
      class_name: 'ModuleScript',
      edits: [{ old_string: '', new_string: 'return 1' }],
    }),
  (name: string) =>
    call('execute_luau', {
      description: name,
      code: `local made = Instance.new("Folder") made.Name = "${name}" made.Parent = workspace`,
    }),
]
const FAILING_CHANGE = (name: string) =>
  call('create_instance', { parent_path: 'Workspace.Nowhere', class_name: 'Folder', name })
const READ = call('get_studio_state', {})
const REFUSAL = { status: 400 }
const REFUSALS_IN_A_ROW = 3
const DELEGATION = { name: 'Agent', input: { description: 'Help', prompt: 'Help.', subagent_type: 'general-purpose' } }

export function createAgent(chance: Chance) {
  let things = 0
  const thing = () => `Thing${++things}`
  const change = () => chance.among(CHANGES)?.(thing()) ?? READ

  const turns: (() => Turn)[] = [
    () => ({ calls: [change()] }),
    () => ({ text: 'I make a change.', calls: [change()] }),
    () => ({ calls: [change(), change()] }),
    () => ({ calls: [READ, change()], pieceMs: 5 }),
    () => ({ calls: [FAILING_CHANGE(thing()), READ] }),
    () => ({ text: 'That is all that I have to say on this, one word after the other.', pieceMs: 15 }),
    () => ({ text: 'Finished, but not tested.' }),
    () => (chance.is(0.7) ? REFUSAL : { calls: [DELEGATION] }),
  ]

  let last: Turn = {}
  let refusals = 0

  return ({ messages }: ModelRequest): Turn => {
    const lastWish = JSON.stringify(messages)
      .match(/wish\d+[^"\\]*/g)
      ?.at(-1)
    if (lastWish?.endsWith(QUESTION)) return { text: 'All of it.' }
    // The runtime tries a refused request again before it gives up.
    if (last === REFUSAL && ++refusals % REFUSALS_IN_A_ROW > 0) return REFUSAL
    last = chance.among(turns)?.() ?? {}
    return last
  }
}
