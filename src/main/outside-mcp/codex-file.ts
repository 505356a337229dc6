import { existsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { parse, TomlError } from 'smol-toml'
import {
  type ClientFile,
  isNativeStudioMcp,
  NATIVE_NAME,
  ORVANE_SERVER_NAME,
  type OrvaneServerEntry,
  readClientText,
  type StashedCodexEntry,
} from './client-entries.ts'
import {
  appendRaw,
  type CodexServerBlock,
  findBlocks,
  findTables,
  isBlank,
  removeBlock,
  textOfRange,
  tomlKey,
  tomlStrings,
  trimRange,
} from './toml-lines.ts'
import { writeAtomic } from './write-atomic.ts'

const BYTE_ORDER_MARK = '\uFEFF'

/** Only the first line of the parser's message: the rest quotes the file, which may hold keys. */
function syntaxError(text: string): string | undefined {
  try {
    parse(text, { integersAsBigInt: true })
  } catch (cause) {
    if (!(cause instanceof TomlError)) throw cause
    return `${cause.message.split('\n')[0]} (line ${cause.line})`
  }
}

function readCodex(file: string) {
  const whole = existsSync(file) ? readClientText(file) : ''
  const mark = whole.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  const text = whole.slice(mark.length)
  const error = syntaxError(text)
  if (error) throw new Error(`Could not parse ${file}: ${error}`)
  return { mark, text, lines: text.split('\n') }
}

const findBlock = (lines: string[], name: string) => findBlocks(lines).find((block) => block.name === name)

function blockIsNative(lines: string[], { name, start, mainEnd }: CodexServerBlock): boolean {
  const table = textOfRange(lines, { start, end: mainEnd })
  const [command] = tomlStrings(table.match(/^[ \t]*command[ \t]*=[ \t]*(["'].*)/m)?.[1] ?? '')
  const args = tomlStrings(table.match(/^[ \t]*args[ \t]*=[ \t]*\[([^\]]*)\]/m)?.[1] ?? '')
  return name !== ORVANE_SERVER_NAME && isNativeStudioMcp(command, args)
}

const nativeBlocks = (lines: string[]) => findBlocks(lines).filter((block) => blockIsNative(lines, block))

const serverToml = (name: string, command: string, args: string[]) => [
  `[mcp_servers.${name}]`,
  `command = ${JSON.stringify(command)}`,
  `args = [${args.map((arg) => JSON.stringify(arg)).join(', ')}]`,
]

const orvaneToml = ({ command, args, env }: OrvaneServerEntry) => ({
  main: [...serverToml(ORVANE_SERVER_NAME, command, args), 'startup_timeout_sec = 60'],
  env: [
    `[mcp_servers.${ORVANE_SERVER_NAME}.env]`,
    ...Object.entries(env).map(([key, value]) => `${tomlKey(key)} = ${JSON.stringify(value)}`),
  ],
})

/** Our table and its sub-tables, each up to its last setting: comments below that are the user's. */
const orvaneTables = (lines: string[]) =>
  findTables(lines)
    .filter(({ serverPath }) => serverPath[0] === ORVANE_SERVER_NAME)
    .map((table) => ({
      ...trimRange(lines, table, (line) => isBlank(line) || line.trimStart().startsWith('#')),
      subTable: table.serverPath.slice(1).join('.'),
    }))

const findOrvaneTable = (lines: string[], subTable: string) =>
  orvaneTables(lines).find((table) => table.subTable === subTable)

/** Replaces only the main table and `env`: Codex keeps the user's "Always allow" choices in further sub-tables. */
function withOrvaneEntry(lines: string[], entry: OrvaneServerEntry): string[] {
  const wanted = orvaneToml(entry)
  const main = findOrvaneTable(lines, '')
  if (!main) return withOrvaneEntry(appendRaw(lines, wanted.main.join('\n')), entry)
  const changed = lines.toSpliced(main.start, main.end - main.start, ...wanted.main)
  const env = findOrvaneTable(changed, 'env')
  return env
    ? changed.toSpliced(env.start, env.end - env.start, ...wanted.env)
    : changed.toSpliced(main.start + wanted.main.length, 0, '', ...wanted.env)
}

/** Codex's `config.toml`. */
export function codexFile(file: string): ClientFile {
  function edit(change: (lines: string[]) => string[]): void {
    const { mark, text, lines } = readCodex(file)
    const changed = change(lines).join('\n')
    if (changed === text) return
    // Servers written as an inline table, for example, cannot take a block beside them.
    const error = syntaxError(changed)
    if (error) throw new Error(`Could not edit ${file} without breaking it: ${error}`)
    writeAtomic(file, mark + changed)
  }

  return {
    id: 'codex',
    isDetected: () => existsSync(dirname(file)) && statSync(dirname(file)).isDirectory(),

    status() {
      const { lines } = readCodex(file)
      return { orvane: findBlock(lines, ORVANE_SERVER_NAME) !== undefined, nativeCount: nativeBlocks(lines).length }
    },

    setOrvaneEntry: (entry) =>
      edit((lines) => (entry ? withOrvaneEntry(lines, entry) : orvaneTables(lines).reduceRight(removeBlock, lines))),

    removeNativeEntries: (beforeRemove) =>
      edit((lines) => {
        // From the last to the first, so that the line numbers of the others hold.
        const blocks = nativeBlocks(lines).reverse()
        if (blocks.length > 0) {
          beforeRemove(blocks.map((block) => ({ client: 'codex', name: block.name, raw: textOfRange(lines, block) })))
        }
        return blocks.reduce(removeBlock, lines)
      }),

    restoreNativeEntries(stash) {
      const pending: StashedCodexEntry[] = []
      edit((original) => {
        let lines = original
        for (const entry of stash.filter((entry) => entry.client === 'codex')) {
          const block = findBlock(lines, entry.name)
          if (!block) lines = appendRaw(lines, entry.raw)
          else if (textOfRange(lines, block) !== entry.raw.replace(/\n+$/, '')) pending.push(entry)
        }
        return lines
      })
      return pending
    },

    addNativeEntry: (command, args) =>
      edit((lines) =>
        findBlock(lines, NATIVE_NAME) ? lines : appendRaw(lines, serverToml(NATIVE_NAME, command, args).join('\n')),
      ),
  }
}
