/** Real Luau, as WebAssembly, with room for a large place. */

import type { LuauState } from 'luau-web'

export type LuauFunction = (...args: unknown[]) => Promise<unknown[]>

export interface LuauMachine {
  /** The compiled text, or what is wrong with it as "name:line: message". */
  compile(source: string, name: string): LuauFunction | string
  call(compiled: LuauFunction, ...values: unknown[]): Promise<unknown[]>
  /** Lets go of a compiled text, which Luau keeps for as long as this side holds it. */
  release(compiled: LuauFunction): void
  /** Luau locks the members of vectors; Roblox gives vectors more of them. */
  unlock(table: unknown): void
  close(): void
}

type Library = Awaited<ReturnType<typeof loadLibrary>>

/** What the package keeps of a state on this side: all values that crossed over, and those of its calls by number. */
interface Held {
  luaValueCache: Map<number, object>
  transactionData: unknown[]
  nextTXKey: number
}

interface Memory {
  emscripten_stack_get_current(): number
  _emscripten_stack_restore(top: number): void
}

const MEMORY_SECTION = 5
/** The package gives Luau 274 pages of 64 KB, which a few thousand instances fill. */
const PACKAGED_PAGES = [146, 2]
const PAGES = [128, 32]

let library: Promise<Library> | undefined

/** Destroying a state spoils those that come after it, so closed ones wait here for the next place. */
const idle: LuauState[] = []

export async function openLuau(): Promise<LuauMachine> {
  library ??= loadLibrary()
  const { LuauState, module, memory } = await library
  const state = idle.pop() ?? (await LuauState.createAsync())
  // Each new state sets the package's warnings up anew. Places may well run side by side: they take turns.
  Object.assign(module, { fprintwarn() {} })
  const held = module.states[(state as unknown as { stateIdx: number }).stateIdx] as unknown as Held
  const ownValues = new Set(held.luaValueCache.keys())
  let forgotten = held.nextTXKey

  function release(value: object) {
    const reference = (value as Record<symbol, { ref: number; release(): void }>)[module.LUA_VALUE]
    reference?.release()
    if (reference) held.luaValueCache.delete(reference.ref)
  }

  return {
    compile(source, name) {
      const top = memory.emscripten_stack_get_current()
      try {
        return state.loadstring(source, `=${name}`) as LuauFunction | string
      } catch {
        // The compiler gives up on some texts by an exception that skips its own tidying up.
        memory._emscripten_stack_restore(top)
        return `${name}:1: Exceeded allowed recursion depth; simplify your code to make it compile`
      }
    },
    async call(compiled, ...values) {
      const number = held.nextTXKey
      const results = await compiled(...values)
      // Calls end in their order, so nobody needs what came before.
      held.transactionData.fill(undefined, forgotten, number + 1)
      forgotten = number + 1
      return results
    },
    release,
    unlock: (table) => state.env.setreadonly(table as never, false),
    close() {
      for (const [reference, value] of held.luaValueCache) if (!ownValues.has(reference)) release(value)
      idle.push(state)
    },
  }
}

async function loadLibrary() {
  const instantiate = WebAssembly.instantiate
  let memory: Memory | undefined
  const withMoreMemory = async (bytes: Uint8Array, imports: WebAssembly.Imports) => {
    // Node itself may start a module of its own at the same moment.
    if (!imports?.env || !('ensureInterop' in imports.env)) return instantiate(bytes as BufferSource, imports)
    const started = await instantiate(widen(bytes), imports)
    memory = (started as unknown as WebAssembly.WebAssemblyInstantiatedSource).instance.exports as unknown as Memory
    return started
  }
  WebAssembly.instantiate = withMoreMemory as unknown as typeof WebAssembly.instantiate
  const complain = console.error
  try {
    const { LuauState, InternalLuauWasmModule: module } = await import('luau-web')
    // The first state starts the module, which keeps the error stream of that moment for its own complaints.
    // Whatever goes wrong in Luau is answered to the caller, so they are silenced.
    console.error = () => {}
    idle.push(await LuauState.createAsync())
    if (!memory) throw new Error('Luau started without its memory')
    return { LuauState, module, memory }
  } finally {
    console.error = complain
    WebAssembly.instantiate = instantiate
  }
}

/** Raises both page counts in the memory section of a WebAssembly module. */
function widen(module: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = Uint8Array.from(module)
  for (let at = 8; at < bytes.length; ) {
    const size = readNumber(bytes, at + 1)
    const start = at + 1 + size.length
    if (bytes[at] === MEMORY_SECTION) {
      for (const count of [start + 2, start + 4]) {
        if (PACKAGED_PAGES.some((byte, index) => bytes[count + index] !== byte)) {
          throw new Error('This release of luau-web lays out its memory differently')
        }
        bytes.set(PAGES, count)
      }
      return bytes
    }
    at = start + size.value
  }
  throw new Error('Luau has no memory section')
}

function readNumber(bytes: Uint8Array, at: number) {
  let value = 0
  let length = 0
  let byte = 0
  do {
    byte = bytes[at + length] ?? 0
    value |= (byte & 127) << (7 * length)
    length += 1
  } while (byte & 128)
  return { value, length }
}
