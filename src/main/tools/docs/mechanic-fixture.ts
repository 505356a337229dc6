import { expect, onTestFinished } from 'vitest'
import { openPlace, type Side } from '../../../../stand-ins/studio/place.ts'
import { getMechanic } from './mechanic-library.ts'

/** What every piece of test Luau can use. `player` is the one who pressed Play. */
const NAMES = `
  local Players, Stores = game.Players, game:GetService("DataStoreService")
  local player = Players:FindFirstChild("Player1")
  local function make(className, parent, properties)
    local instance = Instance.new(className)
    for name, value in properties or {} do instance[name] = value end
    instance.Parent = parent
    return instance
  end
  local function block(parent, name, position, size, className)
    return make(className or "Part", parent, { Name = name, Anchored = true, Position = position, Size = size or Vector3.new(6, 1, 6) })
  end`

/** A floor whose top lies at height 0, and a spawn at the origin. */
const GROUND = `
  block(workspace, "Floor", Vector3.new(0, -0.5, 0), Vector3.new(600, 1, 600))
  block(workspace, "Spawn", Vector3.new(0, -0.5, 0), nil, "SpawnLocation")`

interface Installation {
  /** What a setup text leaves to the builder: where parts stand, how large they are. */
  build?: string
  /** Changes to the scripts that a setup text asks for. */
  edits?: [from: string, to: string][]
  backend?: object
}

/** Luau that creates every instance that a setup text names as `Service.Path` (Class), but for the scripts. */
const setupCode = (setup: string[]) =>
  [...setup.join('\n').matchAll(/`([\w.]+)\.(\w+)` \((\w+)\)/g)]
    .filter(([, , , className]) => !className?.endsWith('Script'))
    .map(([, parent, name, className]) => `make("${className}", game.${parent}, { Name = "${name}" })`)
    .join('\n')

/**
 * Installs mechanics in an empty place as their setup texts say. Time stands still there until the test lets it pass.
 * The test fails when a script has raised an error.
 */
export async function installMechanics(ids: string[], { build = '', edits = [], backend = {} }: Installation = {}) {
  const mechanics = ids.flatMap((id) => getMechanic(id) ?? [])
  const place = await openPlace({
    isClockStopped: true,
    build: [NAMES, GROUND, ...mechanics.map(({ setup }) => setupCode(setup)), build].join('\n'),
    scripts: mechanics.flatMap(({ code }) =>
      code.map(({ name, className, location, source }) => ({
        path: `${location.replace(/^StarterPlayerScripts/, 'StarterPlayer.$&')}.${name}`,
        className,
        source: edits.reduce((edited, [from, to]) => edited.replace(from, to), source),
      })),
    ),
  })
  const output = async () => String(await place.ask('console'))
  onTestFinished(async () => {
    const text = await output()
    place.close()
    expect(text).not.toMatch(/Stack Begin|Infinite yield/)
  })
  await place.ask('backend', backend)

  const wait = (seconds: number) => place.ask('advance', { seconds })
  const on = (side: Side) => async (code: string) => {
    const result = await place.run(`${NAMES}\n${code}`, side)
    if (!result.ok) throw new Error(result.error)
    return result.text
  }
  const input = (event: object) => place.ask('input', event)
  const tap = async (control: object) => {
    await input({ ...control, isDown: true })
    await input({ ...control, isDown: false })
  }

  return {
    place,
    output,
    wait,
    input,
    edit: on('Edit'),
    server: on('Server'),
    client: on('Client'),
    /** Starts the game, or leaves and joins again, and gives the scripts a moment to start. */
    async play() {
      await place.stop()
      await place.start()
      await wait(0.25)
    },
    press: (key: string) => tap({ key }),
    async click(path: string) {
      await input({ path })
      await tap({ button: 'MouseButton1' })
    },
  }
}
