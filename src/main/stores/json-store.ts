import { copyFile, readFile, rename } from 'node:fs/promises'
import { isRecord } from '../../shared/outside-data.ts'
import { createQueue } from '../../shared/queue.ts'
import { sleep } from '../../shared/timing.ts'
import { type FileContent, replaceFile } from './replace-file.ts'
import { whenFree } from './when-free.ts'

const RETRY_MS = 3000

/** A large file is written less often: a busy run would else keep the disk at work without end. */
const REST_FREE_MB = 4
const REST_MS_PER_MB = 50
const LONGEST_REST_MS = 10_000

const restMs = (bytes: number) => Math.min((bytes / 1_000_000 - REST_FREE_MB) * REST_MS_PER_MB, LONGEST_REST_MS)

interface JsonStoreOptions<State> {
  path: string
  /** What the store holds while there is no file. */
  empty: State
  /**
   * Takes over what the file holds; throws when that is no file of this store. `leftOut` says that a part of it
   * could not be read: the file is then kept under another name as well.
   */
  read(file: Record<string, unknown>, leftOut: () => void): State
  write(state: State): FileContent
  /** For files that are too long to be parsed in one go. */
  parse?(bytes: Buffer): Promise<unknown>
  /** Changes within this time travel to the disk together. */
  joinMs: number
  /** The log lines for a failed read and a failed write. Left out, neither is logged. */
  log?: { unread: string; unwritten: string }
  /** Called when writes begin to fail, and when they work again. */
  onFailing?(isFailing: boolean): void
  now?: () => number
}

/**
 * One JSON file and its content in memory. A state is never changed in place: each change saves a new one, so
 * readers and the running write always hold a whole state.
 */
export function createJsonStore<State>(options: JsonStoreOptions<State>) {
  const { path, joinMs, log, now = Date.now, parse = async (bytes) => JSON.parse(bytes.toString()) } = options
  const inTurn = createQueue()
  let state = options.empty
  let loading: Promise<void> | undefined
  let saving: Promise<void> | undefined
  let isUnsaved = false
  let holdsUnreadParts = false
  let hurry = new AbortController()
  let writtenBytes = 0
  let isFailing = false
  let retry: NodeJS.Timeout | undefined

  async function readState() {
    try {
      const file = await parse(await whenFree(() => readFile(path)))
      if (!isRecord(file)) throw new Error('The file holds no record.')
      state = options.read(file, () => {
        holdsUnreadParts = true
      })
    } catch (cause) {
      if (isMissing(cause)) return
      holdsUnreadParts = true
      if (log) console.error(log.unread, cause)
    }
  }

  /** Backs up a file that could not be read in full, before it is overwritten. */
  async function keepUnreadParts() {
    const kept = `${path}.unreadable-${now()}`
    try {
      await copyFile(path, kept).catch(() => rename(path, kept))
    } catch (cause) {
      if (!isMissing(cause)) throw cause
    }
    holdsUnreadParts = false
  }

  function setFailing(next: boolean) {
    if (isFailing === next) return
    isFailing = next
    options.onFailing?.(next)
  }

  async function write(): Promise<boolean> {
    isUnsaved = false
    clearTimeout(retry)
    try {
      if (holdsUnreadParts) await keepUnreadParts()
      writtenBytes = await replaceFile(path, options.write(state))
      setFailing(false)
      return true
    } catch (cause) {
      isUnsaved = true
      if (log && !isFailing) console.error(log.unwritten, cause)
      setFailing(true)
      retry = setTimeout(saveSoon, RETRY_MS).unref()
      return false
    }
  }

  /** Writes until the file is up to date. After a failure a timer, or the next change, tries again. */
  async function saveAll() {
    do {
      await sleep(Math.max(joinMs, restMs(writtenBytes)), hurry.signal)
    } while ((await write()) && isUnsaved)
    saving = undefined
  }

  function saveSoon(): Promise<void> {
    saving ??= saveAll()
    return saving
  }

  function save(next: State) {
    state = next
    isUnsaved = true
    void saveSoon()
  }

  async function load(): Promise<State> {
    loading ??= readState()
    await loading
    return state
  }

  return {
    load,
    /** The last write failed: the latest changes are in memory only. */
    isFailing: () => isFailing,
    /** Runs one change at a time, in the order asked for. A step that changes nothing does not call `save`. */
    change: <Result>(step: (state: State, save: (next: State) => void) => Result | Promise<Result>): Promise<Result> =>
      inTurn(async () => step(await load(), save)),

    /** Settles once every change asked for so far is on the disk; a write that fails is tried once more. */
    async flush(): Promise<void> {
      await inTurn(() => {})
      hurry.abort()
      await saving
      if (isUnsaved) await saveSoon()
      hurry = new AbortController()
    },
  }
}

const isMissing = (cause: unknown) => (cause as NodeJS.ErrnoException).code === 'ENOENT'
