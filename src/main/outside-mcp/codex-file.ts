import { existsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { TomlError } from 'smol-toml'
import { entriesOf, fieldsOf } from '../../shared/outside-data.ts'
import {
  type ClientFile,
  isNativeStudioMcp,
  isSameJson,
  NATIVE_NAME,
  ORVANE_SERVER_NAME,
  ORVANE_VARIABLES,
  type OrvaneServerEntry,
  readClientText,
  type StashedCodexEntry,
  withOwnVariables,
} from './client-entries.ts'
import {
  appendRaw,
  type CodexServerBlock,
  findBlocks,
  findSettings,
  findTables,
  isBlank,
  type LineRange,
  parseToml,
  removeBlock,
  textOfRange,
  tomlKey,
  trimRange,
  withPlainLineEnds,
} from './toml-lines.ts'
import { writeAtomic } from './write-atomic.ts'

const BYTE_ORDER_MARK = '\uFEFF'

/** Only the first line of the parser's message: the rest quotes the file, which may hold keys. */
function syntaxError(text: string): string | undefined {
  try {
    parseToml(text)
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
  // Lines that are added end as the user's own. In a file with mixed line ends each line keeps its own.
  const lineEnd = text.includes('\n') && !/(^|[^\r])\n/.test(text) ? '\r\n' : '\n'
  return { mark, text, lineEnd }
}

const findBlock = (lines: string[], name: string) => findBlocks(lines).find((block) => block.name === name)

/** The names under which the user has Studio's server. The parser decides, since TOML has many ways to write one. */
const nativeNames = (lines: string[]): string[] =>
  entriesOf(parseToml(lines.join('\n')).mcp_servers).flatMap(([name, server]) => {
    const { command, args } = fieldsOf(server)
    return name !== ORVANE_SERVER_NAME && isNativeStudioMcp(command, args) ? name : []
  })

/** Entries for Studio's own server that have a block of lines to themselves, which can be taken out. */
function nativeBlocks(lines: string[]): CodexServerBlock[] {
  const names = nativeNames(lines)
  return findBlocks(lines).filter(({ name }) => names.includes(name))
}

const tomlValue = (value: unknown): string =>
  Array.isArray(value) ? `[${value.map(tomlValue).join(', ')}]` : JSON.stringify(value)

const settingsToml = (settings: object) =>
  Object.entries(settings).map(([key, value]) => `${tomlKey(key)} = ${tomlValue(value)}`)

const HEADER = `[mcp_servers.${ORVANE_SERVER_NAME}]`
const ENV_HEADER = `[mcp_servers.${ORVANE_SERVER_NAME}.env]`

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

/** Puts the settings at the top of a table, in place of its own lines for them. The user's lines stay below. */
function replaceSettings(lines: string[], table: LineRange, header: string, settings: object, obsolete: string[]) {
  const replaced = findSettings(lines, table).filter(({ key }) => key in settings || obsolete.includes(key))
  const isReplaced = (line: number) => replaced.some(({ start, end }) => line >= start && line < end)
  const others = lines.slice(table.start + 1, table.end).filter((_, index) => !isReplaced(table.start + 1 + index))
  const kept = others.every(isBlank) ? [] : others
  return lines.toSpliced(table.start, table.end - table.start, header, ...settingsToml(settings), ...kept)
}

/** Changes nothing while our own settings hold: the user may have switched the server off, or set other limits. */
function withOrvaneEntry(lines: string[], { env: ownEnv, ...command }: OrvaneServerEntry): string[] {
  const own = { ...command, startup_timeout_sec: 60 }
  const current = fieldsOf(fieldsOf(parseToml(lines.join('\n')).mcp_servers)[ORVANE_SERVER_NAME])
  const env = withOwnVariables(current.env, ownEnv)
  const wanted = { ...own, env }
  if (entriesOf(wanted).every(([key, value]) => isSameJson(current[key], value))) return lines

  const main = findOrvaneTable(lines, '')
  const changed = main
    ? // An environment that stands in the main table gets a table of its own.
      replaceSettings(lines, main, HEADER, own, ['env'])
    : appendRaw(lines, [HEADER, ...settingsToml(own)].join('\n'))
  const envTable = findOrvaneTable(changed, 'env')
  if (envTable) return replaceSettings(changed, envTable, ENV_HEADER, ownEnv, ORVANE_VARIABLES)
  const end = findOrvaneTable(changed, '')?.end ?? changed.length
  return changed.toSpliced(end, 0, '', ENV_HEADER, ...settingsToml(env))
}

/** Codex's `config.toml`, which need not exist yet; undefined when Codex is not installed. */
export function openCodexFile(file: string): ClientFile | undefined {
  if (!existsSync(dirname(file)) || !statSync(dirname(file)).isDirectory()) return undefined
  const { mark, text, lineEnd } = readCodex(file)
  let lines = text.split(lineEnd)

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
      nativeCount: nativeNames(lines).length,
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
        if (block) return withPlainLineEnds(textOfRange(lines, block)) !== withPlainLineEnds(entry.raw)
        setLines(appendRaw(lines, entry.raw))
        return false
      }),

    addNativeEntry(command, args) {
      const block = [`[mcp_servers.${NATIVE_NAME}]`, ...settingsToml({ command, args })]
      if (!findBlock(lines, NATIVE_NAME)) setLines(appendRaw(lines, block.join('\n')))
    },

    save() {
      const changed = lines.join(lineEnd)
      if (changed !== text) writeAtomic(file, mark + changed)
    },
  }
}
