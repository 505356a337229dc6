import { join } from 'node:path'
import type { BlenderInstallState } from '../../shared/blender.ts'
import { createQueue } from '../../shared/queue.ts'
import type { BlenderReply } from './adapter-http.ts'
import { BlenderInstaller } from './installer.ts'
import { type BlenderLookup, createLookupCache, findBlender, type ProbeLimits } from './lookup.ts'
import { BlenderSession, STOPPED_REPLY } from './session.ts'

export interface BlenderService {
  /** Rejects when Blender cannot be launched. */
  request(route: string, body: object, timeoutSec: number, signal?: AbortSignal): Promise<BlenderReply>
}

/** What a run gets when Blender is available. */
export interface BlenderContext {
  service: BlenderService
  /** Roblox's asset ids of what was uploaded while the application runs, by a key made from the content. */
  uploadCache: Map<string, string>
  /** Studio holds the staged data of one import, so imports and uploads of all runs take turns. */
  stagingQueue: ReturnType<typeof createQueue>
  outputDir: string
}

type Session = Pick<BlenderSession, 'request' | 'stop'>

export interface BlenderRuntimeOptions {
  userDataDir: string
  outputDir?: string
  fetchFn?: typeof fetch
  isEnabled?(): boolean
  installer?: BlenderInstaller
  find?(limits: ProbeLimits): Promise<BlenderLookup>
  makeSession?(path: string): Session
}

/** Blender for the rest of the main process: whether there is one, its session, and its installation. */
export function createBlenderRuntime({ userDataDir, fetchFn, ...options }: BlenderRuntimeOptions) {
  const dir = join(userDataDir, 'blender')
  const {
    outputDir = join(dir, 'output'),
    isEnabled = () => process.env.TESSELYN_DISABLE_BLENDER !== '1',
    installer = new BlenderInstaller({ rootDir: dir, fetchFn }),
    find = (limits: ProbeLimits) => findBlender(installer.exe, limits),
    makeSession = (blenderPath: string) => new BlenderSession({ blenderPath, dir, outputDir }),
  } = options
  const uploadCache = new Map<string, string>()
  const stagingQueue = createQueue()
  /** The chats that have run code in Blender. */
  const modellingChats = new Set<string>()
  const lookup = createLookupCache(find)
  let current: { path: string; session: Session } | undefined
  let isDisposed = false

  function sessionFor(path: string): Session {
    if (current?.path !== path) {
      void current?.session.stop()
      current = { path, session: makeSession(path) }
    }
    return current.session
  }

  return {
    /** For a run of the chat. Undefined when Blender is switched off, missing or too old. */
    async ctx(chatId?: string): Promise<BlenderContext | undefined> {
      if (!isEnabled()) return undefined
      const blender = await lookup.blender()
      if (!blender) return undefined
      const session = sessionFor(blender.path)
      const service: BlenderService = {
        async request(route, body, ...rest) {
          if (isDisposed) return STOPPED_REPLY
          const hasModelled = !!chatId && modellingChats.has(chatId)
          if (chatId && route === '/run') modellingChats.add(chatId)
          // A chat that has made no model of its own may take the one that it finds.
          const chat = chatId && modellingChats.has(chatId) ? { chat: chatId, has_modelled: hasModelled } : {}
          return session.request(route, { ...body, ...chat }, ...rest)
        },
      }
      return { service, uploadCache, stagingQueue, outputDir }
    },

    installState: (): BlenderInstallState => installer.status(),

    /** Why Blender cannot be had on this computer; undefined where it can be installed. */
    whyUnavailable(): string | undefined {
      if (!isEnabled()) return 'It is switched off.'
      const status = installer.status()
      return status.state === 'unsupported' ? status.reason : undefined
    },

    async install(): Promise<BlenderInstallState> {
      await installer.install()
      lookup.renew()
      return installer.status()
    },

    async cancelInstall(): Promise<BlenderInstallState> {
      if (installer.cancel()) await installer.settled()
      return installer.status()
    },

    async remove(): Promise<BlenderInstallState> {
      // Windows does not delete the files of a running program.
      await Promise.all([current?.session.stop(), lookup.stop()])
      await installer.remove()
      lookup.clear()
      return installer.status()
    },

    /** Nothing launches Blender after this. */
    async dispose(): Promise<void> {
      isDisposed = true
      installer.cancel()
      await Promise.all([current?.session.stop(), lookup.stop()])
    },
  }
}

export type BlenderRuntime = ReturnType<typeof createBlenderRuntime>
