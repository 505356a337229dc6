import { join } from 'node:path'
import { createJsonStore } from './json-store.ts'

interface ListStoreOptions<Item> {
  dataFolder: string
  fileName: string
  /** The field under which the file holds the list. */
  field: string
  /** Nothing for an entry that is damaged. */
  readItem(entry: unknown): Item | undefined
  /** Last touches to a list that was just read. */
  onLoad?(items: Item[]): Item[]
  joinMs: number
  log: { unread: string; unwritten: string }
}

/** A JSON store whose file is a list of records with ids. */
export function createListStore<Item extends { id: string }>(options: ListStoreOptions<Item>) {
  const { field, readItem, onLoad = (items) => items } = options
  const store = createJsonStore<readonly Item[]>({
    path: join(options.dataFolder, options.fileName),
    empty: [],
    read(file, leftOut) {
      const entries = file[field]
      if (!Array.isArray(entries)) throw new Error(`The file has no list of ${field}.`)
      const items = entries.map(readItem).filter((item) => item !== undefined)
      if (items.length < entries.length) leftOut()
      return onLoad(items)
    },
    // Record by record, for the text of a long list at once would hold the main process up for a second.
    *write(items) {
      yield `{"version":1,"${field}":[`
      for (const [at, item] of items.entries()) yield (at > 0 ? ',' : '') + JSON.stringify(item)
      yield ']}'
    },
    joinMs: options.joinMs,
    log: options.log,
  })

  /** Edits every record; answers how many changed. */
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
