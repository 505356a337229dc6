import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'

/** A data folder that each test of a file finds empty. */
export function testDataFolder() {
  let path = ''
  const stores: { flush(): Promise<void> }[] = []

  beforeEach(async () => {
    path = await mkdtemp(join(tmpdir(), 'orvane-data-'))
  })
  afterEach(async () => {
    // A write still under way would bring the folder back.
    for (const store of stores.splice(0)) await store.flush()
    await rm(path, { recursive: true })
  })

  return {
    path: () => path,
    /** Hands a store back that is written out before the folder goes. */
    keep<Store extends { flush(): Promise<void> }>(store: Store): Store {
      stores.push(store)
      return store
    },
    names: () => readdir(path),
    text: (name: string) => readFile(join(path, name), 'utf8'),
    json: async (name: string) => JSON.parse(await readFile(join(path, name), 'utf8')),
    write: (name: string, content: unknown) =>
      writeFile(join(path, name), typeof content === 'string' ? content : JSON.stringify(content)),
  }
}
