import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { needBlender } from '../../../scripts/need-blender.ts'
import { sleep } from '../../shared/timing.ts'
import { BlenderSession, type BlenderSessionOptions } from './session.ts'

export const blenderPath = needBlender()

const EMPTY_SCENE = 'bpy.ops.wm.read_factory_settings(use_empty=True)'

/** For tests: a session of the real Blender with a home folder of its own. `env` overrides the adapter's settings. */
export function openBlender({ env, ...options }: Partial<BlenderSessionOptions> & { env?: NodeJS.ProcessEnv } = {}) {
  const home = realpathSync(mkdtempSync(join(tmpdir(), 'orvane-blender-')))
  const dir = join(home, '.data', 'blender')
  const outputDir = join(dir, 'output')
  const children: ChildProcess[] = []
  const spawnFn = ((command: string, args: string[], given: { env: NodeJS.ProcessEnv }) => {
    const child = spawn(command, args, { ...given, cwd: home, env: { ...given.env, HOME: home, TMPDIR: home, ...env } })
    children.push(child)
    return child
  }) as typeof spawn
  const session = new BlenderSession({ blenderPath: blenderPath ?? '', dir, outputDir, spawnFn, ...options })
  const run = (code: string, timeoutSec?: number) => session.request('/run', { code }, timeoutSec)

  /** Runs code that must not fail, and gives its `result`. */
  async function evaluate(code: string) {
    const { ok, error, output } = await run(`${code}\nimport json\nprint(json.dumps(globals().get("result")))`)
    if (!ok) throw new Error(error)
    return JSON.parse(String(output).trimEnd().split('\n').at(-1) ?? '')
  }

  return {
    home,
    dir,
    outputDir,
    session,
    /** Every process that was launched. */
    children,
    run,
    /** Waits for code that makes a file "began" in its output folder. */
    async begun() {
      while (!existsSync(join(outputDir, 'began'))) await sleep(20)
    },
    evaluate,
    /** Like `evaluate`, in an empty scene. */
    build: (code: string) => evaluate(`${EMPTY_SCENE}\n${code}`),
    async close() {
      await session.stop()
      rmSync(home, { recursive: true, force: true })
    },
  }
}
