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
  return { mark, text }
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

/** Codex's `config.toml`, which need not exist yet; nothing when Codex is not installed. */
export function openCodexFile(file: string): ClientFile | undefined {
  if (!existsSync(dirname(file)) || !statSync(dirname(file)).isDirectory()) return undefined
  const { mark, text } = readCodex(file)
  let lines = text.split('\n')

  function setLines(changed: string[]): void {
    // Servers written as an inline table, for example, cannot take a block beside them.
    const error = syntaxError(changed.join('\n'))
    if (error) throw new Error(`Could not edit ${file} without breaking it: ${error}`)
    lines = changed
  }

  return {
    id: 'codex',

    status: () => ({
      orvane: findBlock(lines, ORVANE_SERVER_NAME) !== undefined,
      nativeCount: nativeBlocks(lines).length,
    }),

    setOrvaneEntry: (entry) =>
      setLines(entry ? withOrvaneEntry(lines, entry) : orvaneTables(lines).reduceRight(removeBlock, lines)),

    removeNativeEntries() {
      // From the last to the first, so that the line numbers of the others hold.
      const blocks = nativeBlocks(lines).reverse()
      const entries = blocks.map(
        (block): StashedCodexEntry => ({ client: 'codex', name: block.name, raw: textOfRange(lines, block) }),
      )
      setLines(blocks.reduce(removeBlock, lines))
      return entries
    },

    restoreNativeEntries: (stash) =>
      stash.filter((entry) => {
        if (entry.client !== 'codex') return false
        const block = findBlock(lines, entry.name)
        if (block) return textOfRange(lines, block) !== entry.raw.replace(/\n+$/, '')
        setLines(appendRaw(lines, entry.raw))
        return false
      }),

    addNativeEntry(command, args) {
      if (!findBlock(lines, NATIVE_NAME)) setLines(appendRaw(lines, serverToml(NATIVE_NAME, command, args).join('\n')))
    },

    save() {
      const changed = lines.join('\n')
      if (changed !== text) writeAtomic(file, mark + changed)
    },
  }
}
