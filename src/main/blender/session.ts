import { type ChildProcess, spawn } from 'node:child_process'
import { randomBytes, randomUUID } from 'node:crypto'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { errorMessage, refuse } from '../../shared/outcome.ts'
import { fieldsOf } from '../../shared/outside-data.ts'
import { cutTail } from '../../shared/text.ts'
import { sleep } from '../../shared/timing.ts'
import { endWithThisProcess } from '../end-with-process.ts'
import { type BlenderReply, postToAdapter } from './adapter-http.ts'
import { blenderEnvironment } from './environment.ts'
import { BLENDER_ADAPTER_VERSION, blenderAdapterSource } from './sources.ts'

const START_TIMEOUT_MS = 120_000
const IDLE_SECONDS = 1800
const STATE_POLL_MS = 250
const KILL_AFTER_MS = 3000
/** How long code of a stopped run may take to end. After that its Blender is killed, and the scene is lost. */
const INTERRUPT_MS = 30_000
/** The adapter's own time-out answer should arrive first. */
const ANSWER_GRACE_MS = 15_000

export const STOPPED_REPLY: BlenderReply = refuse('Blender stopped responding.')
const NOT_BEGUN = refuse('The run was stopped before Blender began with this.')

export interface BlenderSessionOptions {
  blenderPath: string
  /** Holds the adapter script and its state file. */
  dir: string
  /** Where agent code may save files. */
  outputDir: string
  spawnFn?: typeof spawn
  startTimeoutMs?: number
  answerGraceMs?: number
  interruptMs?: number
}

/** One Blender process, from its launch to its exit. */
interface Launch {
  child: ChildProcess
  exited: Promise<void>
  hasExited: boolean
  /** An earlier Blender has taken its scene along, and no code has run in this one yet. */
  isSceneLost: boolean
  port?: number
  /** The end of what it has printed. */
  lastStderr: string
}

/** The one headless Blender, which is launched by the first request and again whenever it has gone. */
export class BlenderSession {
  /** Counts launches. Each has an empty scene. */
  generation = 0
  readonly token = randomBytes(24).toString('hex')
  private readonly options: Required<BlenderSessionOptions>
  private current?: Launch
  private starting?: Promise<Launch>
  private stops = 0
  /** The name under which the adapter knows the code of each run. */
  private readonly callers = new WeakMap<AbortSignal, string>()

  constructor(options: BlenderSessionOptions) {
    this.options = {
      spawnFn: spawn,
      startTimeoutMs: START_TIMEOUT_MS,
      answerGraceMs: ANSWER_GRACE_MS,
      interruptMs: INTERRUPT_MS,
      ...options,
    }
  }

  get running(): boolean {
    return this.current?.port !== undefined
  }

  /** Launches Blender unless it runs. Concurrent callers share one launch. */
  async start(): Promise<Launch> {
    if (this.current && this.running) return this.current
    if (this.starting) return this.starting
    const starting = this.waitForPort(this.launch())
    this.starting = starting
    try {
      return await starting
    } finally {
      if (this.starting === starting) this.starting = undefined
    }
  }

  /**
   * Sends the request once more to a new Blender when the adapter is dead. Rejects only when a launch fails. The signal
   * ends agent code, also what still runs after its time-out.
   */
  async request(path: string, body: object = {}, timeoutSec = 120, signal?: AbortSignal): Promise<BlenderReply> {
    const message = signal ? { ...body, caller: this.callerOf(signal) } : body
    const { stops } = this
    const wasStopped = () => this.stops !== stops
    for (let tries = 0; tries < 2; tries += 1) {
      const launch = await this.start().catch((cause) => (wasStopped() ? undefined : Promise.reject(cause)))
      if (!launch) break
      if (signal?.aborted) return NOT_BEGUN
      const { isSceneLost } = launch
      const reply = await this.post(launch, path, message, timeoutSec)
      if (path === '/run') launch.isSceneLost = false
      if (reply) return isSceneLost ? { ...reply, restarted: true } : reply
      // If it still lived, the same code would run twice.
      this.kill(launch)
      if (wasStopped() || signal?.aborted) return { ...STOPPED_REPLY, cutOff: true }
    }
    return STOPPED_REPLY
  }

  /** Settles once the process has exited. Requests under way fail; a later one launches Blender afresh. */
  async stop(): Promise<void> {
    const launch = this.current
    this.stops += 1
    this.current = undefined
    this.starting = undefined
    if (!launch) return
    // The signal usually wins the race, and the request then fails.
    if (launch.port) postToAdapter({ port: launch.port, token: this.token }, '/shutdown', {}).catch(() => {})
    launch.child.kill('SIGTERM')
    const timer = setTimeout(() => this.kill(launch), KILL_AFTER_MS).unref()
    await launch.exited
    clearTimeout(timer)
  }

  private callerOf(signal: AbortSignal): string {
    const known = this.callers.get(signal)
    if (known) return known
    const caller = randomUUID()
    this.callers.set(signal, caller)
    signal.addEventListener('abort', () => void this.interrupt(caller), { once: true })
    return caller
  }

  private async interrupt(caller: string) {
    const launch = this.current
    if (!launch?.port) return
    const address = { port: launch.port, token: this.token }
    try {
      await postToAdapter(address, '/interrupt', { caller }, AbortSignal.timeout(this.options.interruptMs))
    } catch (cause) {
      if (this.current !== launch) return
      console.warn('[blender] stopped code does not end', { cause: errorMessage(cause) })
      this.kill(launch)
    }
  }

  private get stateFile() {
    return join(this.options.dir, 'adapter-state.json')
  }

  /** Synchronous, so that `stop` always finds the process. */
  private launch(): Launch {
    const { blenderPath, dir, outputDir, spawnFn } = this.options
    this.generation += 1
    // Blender caches its list of extensions at each factory reset. The sandbox refuses the usual folder for that.
    const userResources = join(dir, 'user')
    for (const folder of [userResources, outputDir]) mkdirSync(folder, { recursive: true })
    const script = join(dir, `adapter-v${BLENDER_ADAPTER_VERSION}.py`)
    writeFileSync(script, blenderAdapterSource())
    rmSync(this.stateFile, { force: true })

    const child = spawnFn(blenderPath, ['--background', '--factory-startup', '--python', script], {
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
      env: {
        ...blenderEnvironment(),
        ORVANE_BLENDER_TOKEN: this.token,
        ORVANE_BLENDER_STATE: this.stateFile,
        ORVANE_BLENDER_WORKDIR: dir,
        ORVANE_BLENDER_OUTPUT: outputDir,
        ORVANE_BLENDER_IDLE_SECONDS: String(IDLE_SECONDS),
        ORVANE_PARENT_PID: String(process.pid),
        BLENDER_USER_RESOURCES: userResources,
        PYTHONDONTWRITEBYTECODE: '1',
      },
    })
    const record = (text: string) => {
      launch.lastStderr = cutTail(launch.lastStderr + text, 2000)
    }
    endWithThisProcess(child)
    for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', record)
    const exited = new Promise<void>((resolve) => {
      const onExit = () => {
        launch.hasExited = true
        this.forget(launch)
        resolve()
      }
      child.once('exit', onExit).on('error', (error) => {
        record(`\n${error.message}`)
        // A program that could not be started sends no "exit".
        if (child.pid === undefined) onExit()
      })
    })
    const launch: Launch = { child, exited, hasExited: false, isSceneLost: this.generation > 1, lastStderr: '' }
    this.current = launch
    return launch
  }

  private async waitForPort(launch: Launch): Promise<Launch> {
    const { startTimeoutMs } = this.options
    const deadline = performance.now() + startTimeoutMs
    while (performance.now() < deadline) {
      await sleep(STATE_POLL_MS)
      const port = await readPort(this.stateFile)
      if (launch.hasExited || launch.child.killed) {
        throw new Error(`Blender exited while starting. ${cutTail(launch.lastStderr.trim(), 600)}`)
      }
      launch.port = port
      if (port !== undefined) return launch
    }
    this.kill(launch)
    throw new Error(`Blender did not start within ${Math.round(startTimeoutMs / 1000)}s.`)
  }

  /** Undefined when the adapter is dead. */
  private async post({ port = 0 }: Launch, path: string, body: object, timeoutSec: number) {
    const abort = new AbortController()
    const timer = setTimeout(() => abort.abort(), timeoutSec * 1000 + this.options.answerGraceMs)
    try {
      return await postToAdapter({ port, token: this.token }, path, { ...body, timeout: timeoutSec }, abort.signal)
    } catch (cause) {
      if (abort.signal.aborted) return refuse(`Blender did not answer within ${timeoutSec}s.`)
      console.warn('[blender] the adapter did not answer', { path, cause: errorMessage(cause) })
      return undefined
    } finally {
      clearTimeout(timer)
    }
  }

  private forget(launch: Launch) {
    if (this.current === launch) this.current = undefined
  }

  private kill(launch: Launch) {
    this.forget(launch)
    launch.child.kill('SIGKILL')
  }
}

/** Undefined until the adapter has written its state file. */
async function readPort(stateFile: string): Promise<number | undefined> {
  try {
    const { port } = fieldsOf(JSON.parse(await readFile(stateFile, 'utf8')))
    return typeof port === 'number' ? port : undefined
  } catch {
    return undefined
  }
}
