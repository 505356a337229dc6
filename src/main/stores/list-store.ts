import { join } from 'node:path'
import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { createJsonStore, type StoreFolder } from './json-store.ts'

interface ListStoreOptions<Item> extends StoreFolder {
  fileName: string
  /** The field under which the file holds the list. */
  field: string
  /** Undefined for an entry that is damaged; `leftOut` says that a part of it is. */
  readItem(entry: unknown, leftOut: () => void): Item | undefined
  /** Last touches to a list that was just read. */
  onLoad?(items: Item[]): Item[]
  joinMs: number
  log: { unread: string; unwritten: string }
  onFailing?(isFailing: boolean): void
}

/**
 * A JSON store whose file is a list of records with ids, each on a line of its own. So a list may grow longer than one
 * text can be, reading and writing it never hold the main process up, and a damaged line costs only its record.
 */
export function createListStore<Item extends { id: string }>(options: ListStoreOptions<Item>) {
  const { field, readItem, onLoad = (items) => items } = options
  const opening = Buffer.from(`{"version":1,"${field}":[\n`)
  const store = createJsonStore<readonly Item[]>({
    path: join(options.dataFolder, options.fileName),
    empty: [],
    read(file, leftOut) {
      const entries = file[field]
      if (!Array.isArray(entries)) throw new Error(`The file has no list of ${field}.`)
      const items = entries.map((entry) => readItem(entry, leftOut)).filter((item) => item !== undefined)
      if (items.length < entries.length) leftOut()
      return onLoad(items)
    },
    async parse(bytes) {
      if (!bytes.subarray(0, opening.length).equals(opening)) return JSON.parse(bytes.toString())
      const entries: unknown[] = []
      for (const line of linesOf(bytes.subarray(opening.length))) {
        if (line !== CLOSING) entries.push(parseLine(line))
        await yieldToEventLoop()
      }
      return { [field]: entries }
    },
    *write(items) {
      yield opening
      for (const [at, item] of items.entries()) yield `${JSON.stringify(item)}${at < items.length - 1 ? ',' : ''}\n`
      yield CLOSING
    },
    joinMs: options.joinMs,
    log: options.log,
    onFailing: options.onFailing,
    onHeld: options.onHeld,
  })

  /** Edits every record. Returns how many changed. */
  const changeAll = (edit: (item: Item) => Item) =>
    store.change((items, save) => {
      const next = items.map(edit)
      const count = next.filter((item, at) => item !== items[at]).length
      if (count > 0) save(next)
      return count
    })

  return {
    ...store,
    changeAll,

    async get(id: string): Promise<Item | undefined> {
      return (await store.load()).find((item) => item.id === id)
    },

    /** Puts one record's successor in its place. The same record back, or none, changes nothing. */
    changeOne: (id: string, edit: (item: Item) => Item | undefined) =>
      store.change((items, save) => {
        const item = items.find((one) => one.id === id)
        const next = item && edit(item)
        if (next && next !== item) save(items.map((other) => (other === item ? next : other)))
        return next
      }),

    delete: (id: string) =>
      store.change((items, save) => {
        const left = items.filter((item) => item.id !== id)
        if (left.length < items.length) save(left)
        return left.length < items.length
      }),
  }
}

const CLOSING = ']}'

function* linesOf(bytes: Buffer) {
  let start = 0
  while (start < bytes.length) {
    const end = bytes.indexOf('\n', start)
    const next = end < 0 ? bytes.length : end
    yield bytes.toString('utf8', start, next)
    start = next + 1
  }
}

function parseLine(line: string): unknown {
  try {
    return JSON.parse(line.endsWith(',') ? line.slice(0, -1) : line)
  } catch {
    // Read as a damaged record.
    return undefined
  }
}
