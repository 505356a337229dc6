import { copyFile, readFile, rename } from 'node:fs/promises'
import { isRecord } from '../../shared/outside-data.ts'
import { createQueue } from '../../shared/queue.ts'
import { sleep } from '../../shared/timing.ts'
import { type FileContent, replaceFile } from './replace-file.ts'
import { isHeld, PATIENT_TRIES, whenFree } from './when-free.ts'

const RETRY_MS = 3000

/** A large file is written less often: a busy run would else keep the disk at work without end. */
const REST_FREE_MB = 4
const REST_MS_PER_MB = 50
const LONGEST_REST_MS = 10_000

const restMs = (bytes: number) => Math.min((bytes / 1_000_000 - REST_FREE_MB) * REST_MS_PER_MB, LONGEST_REST_MS)

/** A file that another program held for so long that Orvane goes on without it. */
export interface UnreadFile {
  path: string
  /** Its name once a new file takes its place. */
  keptAs: string
}

/** Where a store keeps its file. */
export interface StoreFolder {
  dataFolder: string
  /** Another program holds the file. The promise settles when the file is no longer waited for. */
  onHeld?(outcome: Promise<UnreadFile | undefined>): void
}

interface JsonStoreOptions<State> extends Pick<StoreFolder, 'onHeld'> {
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
  let loading: Promise<UnreadFile | undefined> | undefined
  let isLoaded = false
  let tellHeld = () => {}
  /** Another program turns out to hold the file while it is read. */
  const whenHeld = new Promise<void>((resolve) => {
    tellHeld = resolve
  })
  void whenHeld.then(() => loading && options.onHeld?.(loading))
  let saving: Promise<void> | undefined
  let isUnsaved = false
  /** The file holds something that was not read, and is kept under this name before it is overwritten. */
  let keepAs: string | undefined
  let hurry = new AbortController()
  let writtenBytes = 0
  let isFailing = false
  let retry: NodeJS.Timeout | undefined

  async function readState(): Promise<UnreadFile | undefined> {
    const keepLater = () => {
      keepAs ??= `${path}.unreadable-${now()}`
      return keepAs
    }
    try {
      const file = await parse(await whenFree(() => readFile(path), PATIENT_TRIES, tellHeld))
      if (!isRecord(file)) throw new Error('The file holds no record.')
      state = options.read(file, keepLater)
    } catch (cause) {
      if (isMissing(cause)) return undefined
      const keptAs = keepLater()
      if (log) console.error(log.unread, cause)
      if (isHeld(cause)) return { path, keptAs }
    } finally {
      isLoaded = true
    }
    return undefined
  }

  /** Backs up a file that could not be read in full, before it is overwritten. */
  async function keepUnreadParts(kept: string) {
    try {
      await copyFile(path, kept).catch(() => rename(path, kept))
    } catch (cause) {
      if (!isMissing(cause)) throw cause
    }
    keepAs = undefined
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
      if (keepAs) await keepUnreadParts(keepAs)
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

    /**
     * Settles once every change asked for so far is on the disk; a write that fails is tried once more. While another
     * program holds the file nothing has changed yet, and a quit does not wait for that program.
     */
    async flush(): Promise<void> {
      const changes = inTurn(() => {})
      await Promise.race([changes, whenHeld])
      if (loading && !isLoaded) return
      await changes
      hurry.abort()
      await saving
      if (isUnsaved) await saveSoon()
      hurry = new AbortController()
    },
  }
}

const isMissing = (cause: unknown) => (cause as NodeJS.ErrnoException).code === 'ENOENT'
