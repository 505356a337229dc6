/*
 * Drives the manager through whole mode switches on real Claude Code and Codex files in a
 * temporary home, then reads back what is on disk. Both files are written anew before each test.
 * Managers made in one test share the data folder unless told otherwise, so a second one finds the
 * mode and stash that the first has saved, as after a restart. The groups cover round trips, the
 * user's own settings, failures and the lock.
 */
import {
  appendFileSync,
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { parse } from 'smol-toml'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createExternalMcpManager, type ExternalMcpManagerOptions } from './manager.ts'

const STUDIO = '/Applications/RobloxStudio.app/Contents/MacOS/StudioMCP'
const STUDIO_BLOCK = `[mcp_servers.Roblox_Studio]\ncommand = "${STUDIO}"\n`
const STUDIO_ENTRY = { type: 'stdio', command: STUDIO, args: [], env: { TOKEN: 'secret' } }
/**
 * Two entries count as Studio's: the user-wide one, and the one in `obby`, whose argument ends in
 * `StudioMCP.exe` once its trailing space is trimmed. `NotStudioMCP` must not match, since the
 * name has to start the string or follow a slash. The null project and the non-ASCII text must
 * come through unchanged.
 */
const CLAUDE = {
  numStartups: 7,
  mcpServers: { Roblox_Studio: STUDIO_ENTRY, notes: { command: 'notes-mcp' } },
  projects: {
    '/Users/ada/obby': { mcpServers: { roblox: { command: 'cmd', args: ['/c', 'C:\\Roblox\\StudioMCP.exe '] } } },
    '/Users/ada/café': { history: ['“hello”'], mcpServers: { helper: { command: '/opt/NotStudioMCP' } } },
    '/Users/ada/odd': null,
  },
}

const home = testDataFolder()
let claude: string
let codex: string
let dataFolder: string

beforeEach(() => {
  claude = join(home.path(), '.claude.json')
  codex = join(home.path(), '.codex', 'config.toml')
  // Only the path is set here; a test that needs the folder beforehand makes it itself.
  dataFolder = join(home.path(), 'data')
  mkdirSync(join(home.path(), '.codex'))
  writeFileSync(claude, JSON.stringify(CLAUDE))
  writeFileSync(codex, STUDIO_BLOCK)
})

/**
 * Disposal waits for the end of the test, so an earlier manager may still be listening when a
 * second one is made on the same data folder.
 */
function createSwitch(options?: Partial<ExternalMcpManagerOptions>) {
  const manager = createExternalMcpManager({
    dataFolder,
    home: home.path(),
    platform: 'darwin',
    isPackaged: true,
    studioCommand: () => ({ command: STUDIO, args: [] }),
    openSession: async () => null,
    ...options,
  })
  onTestFinished(manager.dispose)
  return manager
}

const read = (file: string) => readFileSync(file, 'utf8')
const readJson = (file: string) => JSON.parse(read(file))
/**
 * The parser gets the text without its byte order mark. Large integers become BigInt because
 * 9007199254740993 is 2^53 + 1, which a plain number cannot hold exactly.
 */
const codexServers = () => parse(read(codex).replace('\uFEFF', ''), { integersAsBigInt: 'asNeeded' }).mcp_servers
/**
 * Blank lines are left out of the comparison, since taking a block out and appending it again may
 * change how many there are.
 */
const filledLines = (text: string) => text.split(/\r?\n/).filter((line) => line.trim() !== '')
/**
 * A save that replaces the file gives it another inode, so equal numbers show that nothing was
 * written, which equal contents alone would not.
 */
const inodes = () => [claude, codex].map((file) => statSync(file).ino)

describe("to Orvane's tools and back to Studio's own", () => {
  const NOTES = '[mcp_servers.notes]\ncommand = "notes-mcp"\n'
  const CRLF_BLOCK = STUDIO_BLOCK.replaceAll('\n', '\r\n')

  // Each file is the user's text before Studio's blocks, those blocks, and the text after them.
  test.each([
    ['comments', '# Mine\nmodel = "o9" # fast\n\n', `${STUDIO_BLOCK}# was slow on Monday\n`, `\n${NOTES}# The end\n`],
    ['CRLF', 'model = "o9"\r\n\r\n', CRLF_BLOCK, '\r\n[features]\r\nplugins = false\r\n'],
    ['a quoted name', '', `  [ mcp_servers . "Roblox [Studio].1" ] # 2026\ncommand = '${STUDIO}'\n`, NOTES],
    ['a command among the arguments', '', `[mcp_servers.'a b']\ncommand = "sh"\nargs = [\n  "${STUDIO}",\n]\n`, ''],
    [
      'sub-tables',
      `${NOTES}[mcp_servers.notes.env]\ncommand = "${STUDIO}"\n`,
      `${STUDIO_BLOCK}\n[mcp_servers.Roblox_Studio.env]\nA = "1"\n\n[mcp_servers.Roblox_Studio.tools.run]\nok = true\n`,
      '[[hooks]]\nlimit = 9007199254740993\n',
    ],
    ['no last line end', '', STUDIO_BLOCK, NOTES.trimEnd()],
    ['CRLF and no last line end', 'model = "o9"\r\n\r\n', CRLF_BLOCK.trimEnd(), ''],
    ['a byte order mark', '\uFEFF', STUDIO_BLOCK, NOTES],
  ])('with %s, nothing of the user is changed', async (_, before, studioBlocks, after) => {
    writeFileSync(codex, before + studioBlocks + after)
    // Parsed before the switch, to compare the values as well as the text after the way back.
    const servers = codexServers()
    const manager = createSwitch()

    expect(await manager.setMode('orvane')).toEqual({
      mode: 'orvane',
      serving: true,
      connections: 0,
      headless: false,
      clients: [
        { id: 'claude-code', detected: true, orvane: true, nativeCount: 0 },
        { id: 'codex', detected: true, orvane: true, nativeCount: 0 },
      ],
    })
    const entry = {
      command: '/bin/sh',
      args: [join(dataFolder, 'mcp/orvane-mcp.sh')],
      env: { ORVANE_MCP_SOCKET: join(dataFolder, 'mcp/orvane.sock'), ORVANE_APP_BUNDLE_ID: 'com.tesselyn.app' },
    }
    // Studio's entry has gone and `notes` has stayed; the exact comparison would also show any
    // field added to ours.
    expect(readJson(claude).mcpServers).toEqual({ notes: CLAUDE.mcpServers.notes, orvane: { type: 'stdio', ...entry } })
    expect(codexServers()).toMatchObject({ orvane: { ...entry, startup_timeout_sec: 60 } })

    const back = await manager.setMode('native')
    // The counts follow the order of the clients: two entries for Claude Code, user-wide and in a
    // project, and one for Codex.
    expect(back).toMatchObject({ mode: 'native', serving: false, clients: [{ nativeCount: 2 }, { nativeCount: 1 }] })
    expect(readJson(claude)).toEqual(CLAUDE)
    expect(codexServers()).toEqual(servers)
    // Blocks that come back are appended, so they now stand below the text that used to follow
    // them.
    expect(filledLines(read(codex).replace('\uFEFF', ''))).toEqual(
      filledLines(`${before.replace('\uFEFF', '')}${after}\n${studioBlocks}`),
    )
    expect(read(codex).startsWith('\uFEFF')).toBe(before === '\uFEFF')
    // The stash is emptied once every entry is back; otherwise a later switch could restore them a
    // second time.
    expect(readJson(join(dataFolder, 'external-mcp.json'))).toEqual({ mode: 'native', stash: [] })
  })

  test('a file with CRLF line ends keeps them, also when our entry is renewed, and ends up as it was', async () => {
    // Studio's block stands last, just where a restored block is appended, so this file can come
    // back the same to the byte.
    const before = `# Mine\nmodel = "o9" # fast\n\n${NOTES}args = [\n  "--all",\n]\n\n${STUDIO_BLOCK}`.replaceAll(
      '\n',
      '\r\n',
    )
    writeFileSync(codex, before)
    const manager = createSwitch()
    // Changing the timeout from 60 to 10 makes our entry outdated. Without that it would still
    // match, and the switch would leave the text alone.
    async function renew(added = '') {
      // An entry as an earlier version wrote it.
      writeFileSync(codex, read(codex).replace('_sec = 60', '_sec = 10') + added)
      expect(await manager.setMode('orvane')).not.toHaveProperty('error')
      expect(codexServers()).toMatchObject({ orvane: { startup_timeout_sec: 60 } })
    }
    await manager.setMode('orvane')
    await renew()
    // Matches only if every line ends in CRLF, those that the renewal wrote included.
    expect(read(codex)).toMatch(/^([^\n]*\r\n)+$/)
    await manager.setMode('native')
    expect(read(codex)).toBe(before)

    // The line added next ends in a bare `\n`, which makes the line ends mixed. The file is then
    // split at `\n`, older lines carry their `\r` as part of the text, and the edit must still
    // find and renew our entry.
    await manager.setMode('orvane')
    await renew('\n# Another program ends its lines in another way.\n')
  })

  test('links stay links, private files stay private, and nothing is left beside them', async () => {
    const kept = join(home.path(), 'dotfiles')
    mkdirSync(kept)
    for (const [file, target] of [
      [claude, join(kept, 'claude')],
      [codex, join(kept, 'codex')],
    ] as const) {
      writeFileSync(target, read(file), { mode: 0o600 })
      rmSync(file)
      symlinkSync(target, file)
    }
    // The mode given when a file is created is cut down by the umask, so wide permissions need a
    // separate chmod. It follows the link to the target.
    chmodSync(codex, 0o666)
    await createSwitch().setMode('orvane')

    expect([claude, codex].map((file) => lstatSync(file).isSymbolicLink())).toEqual([true, true])
    expect(read(join(kept, 'claude'))).toContain('orvane-mcp.sh')
    const files = [claude, codex, join(dataFolder, 'external-mcp.json')]
    expect(files.map((file) => statSync(file).mode & 0o777)).toEqual([0o600, 0o666, 0o600])
    // Neither a temporary file beside the targets nor, in the next check, a lock folder beside the
    // link may remain.
    expect(readdirSync(kept)).toEqual(['claude', 'codex'])
    expect(await home.names()).toEqual(['.claude.json', '.codex', 'data', 'dotfiles'])
  })

  test('a link to a file that is not there yet stays, and the file is made', async () => {
    rmSync(codex)
    // The link is relative to `.codex`, so its target is `codex.toml` in the home folder. As that
    // does not exist yet, the configuration is read as empty.
    symlinkSync('../codex.toml', codex)
    expect(await createSwitch().setMode('orvane')).not.toHaveProperty('error')
    expect(lstatSync(codex).isSymbolicLink()).toBe(true)
    expect(read(join(home.path(), 'codex.toml'))).toContain('[mcp_servers.orvane]')
  })

  test('an entry whose name was taken meanwhile, or whose client is gone, stays in the stash', async () => {
    const manager = createSwitch()
    await manager.setMode('off')
    // The new file has the same server name with another command, and no projects at all.
    writeFileSync(claude, JSON.stringify({ mcpServers: { Roblox_Studio: { command: 'mine' } } }))
    rmSync(join(home.path(), '.codex'), { recursive: true })
    await manager.setMode('native')

    // The user's own `Roblox_Studio` wins over the stashed one, while the entry of `obby` returns
    // because its project is created again.
    expect(readJson(claude)).toEqual({
      mcpServers: { Roblox_Studio: { command: 'mine' } },
      projects: { '/Users/ada/obby': CLAUDE.projects['/Users/ada/obby'] },
    })
    expect(readJson(join(dataFolder, 'external-mcp.json')).stash).toEqual([
      { client: 'claude-code', scope: 'user', name: 'Roblox_Studio', value: STUDIO_ENTRY },
      { client: 'codex', name: 'Roblox_Studio', raw: STUDIO_BLOCK.trimEnd() },
    ])
    // Without its folder Codex counts as not installed, so no file is made for it.
    expect(existsSync(codex)).toBe(false)
  })

  test('two switches in a row bring back the entries that each has taken out', async () => {
    // The unusual timeout marks this block, to tell later that it came back as the user had it and
    // was not built anew.
    writeFileSync(codex, `${STUDIO_BLOCK}startup_timeout_sec = 99\n`)
    const manager = createSwitch()
    await manager.setMode('orvane')
    // A second Studio entry turns up while our tools are on. The next switch has to add it to the
    // stash without dropping the first.
    appendFileSync(codex, `\n[mcp_servers.Again]\ncommand = "${STUDIO}"\n`)
    await manager.setMode('orvane')
    expect(read(codex)).not.toContain(STUDIO)
    await manager.setMode('native')
    expect(codexServers()).toMatchObject({
      Roblox_Studio: { startup_timeout_sec: 99 },
      Again: { command: STUDIO },
    })
  })

  test("with nothing stashed, Studio's server is added where its name is free", async () => {
    const own = '{"mcpServers":{"roblox-studio":{"command":"mine"}}}'
    writeFileSync(claude, own)
    // The folder stays, so Codex still counts as installed and gets a new file.
    rmSync(codex)
    await createSwitch().setMode('native')
    // Claude Code's text is compared as it was written: a save would have indented this compact
    // JSON, so equality also shows that it was not saved.
    expect([read(claude), read(codex)]).toEqual([
      own,
      `[mcp_servers.roblox-studio]\ncommand = "${STUDIO}"\nargs = []\n`,
    ])
  })
})

// Studio's server is recognised from the parsed TOML, so inline tables, dotted or quoted keys and
// multi-line strings all count, even where the server has no block of its own to take out.
test.each([
  STUDIO_BLOCK,
  `[mcp_servers]\nroblox = { command = "${STUDIO}" }\n`,
  `[mcp_servers]\nroblox.command = "${STUDIO}"\n`,
  `[mcp_servers.roblox]\n"command" = """${STUDIO}"""\n`,
  `[mcp_servers.roblox]\ncommand = "sh"\nargs = [ # ]\n "${STUDIO}" ]\n`,
])("Studio's server is not added beside one that the user named and wrote in another way: %j", async (text) => {
  writeFileSync(codex, text)
  await createSwitch().setMode('native')
  expect([readJson(claude), read(codex)]).toEqual([CLAUDE, text])
})

describe("the user's own settings in our entry", () => {
  // Its own data folder gives this manager other script and socket paths, so the entry it writes
  // is outdated for a default manager, and the two do not compete for one socket.
  const older = () => createSwitch({ isPackaged: false, dataFolder: join(home.path(), 'older') })
  const fresh = () => [readJson(claude).mcpServers.orvane, read(codex)]

  test('survive every start, and a change of our own settings', async () => {
    await older().setMode('orvane')
    const [entry, text] = fresh()
    const mine = { ...entry, timeout: 9, env: { DEBUG: '1', ...entry.env } }
    writeFileSync(claude, JSON.stringify({ ...CLAUDE, mcpServers: { orvane: mine } }))
    // Rewrites our block as a user might: other quotes, an array over several lines, comments, and
    // settings of their own. The values of our settings stay the same.
    const codexText = text
      .replace(/command.*/, "enabled = false # for now\ncommand = '/bin/sh'\ntool_timeout_sec = 600")
      .replace(/args = \[(.*)\]/, '# the launcher\nargs = [\n  $1, # moved\n]')
      .replace('.env]\n', '.env]\nDEBUG = "1"\n')
    writeFileSync(codex, codexText)
    const written = inodes()
    // Values are compared, not text, so the new layout is no reason to write.
    await older().start()
    expect(inodes()).toEqual(written)

    await createSwitch().setMode('orvane')
    const env = {
      DEBUG: '1',
      ORVANE_MCP_SOCKET: join(dataFolder, 'mcp/orvane.sock'),
      ORVANE_APP_BUNDLE_ID: 'com.tesselyn.app',
    }
    const own = { command: '/bin/sh', args: [join(dataFolder, 'mcp/orvane-mcp.sh')], env }
    expect(readJson(claude).mcpServers.orvane).toEqual({ type: 'stdio', timeout: 9, ...own })
    expect(codexServers()).toMatchObject({ orvane: { ...own, enabled: false, tool_timeout_sec: 600 } })
    // Our settings move to the top of the table and the user's lines stay below in their order.
    // The comment inside the array goes with the array, while the one above it stays.
    expect(read(codex)).toMatch(/^enabled = false # for now\ntool_timeout_sec = 600\n# the launcher\n\n/m)
  })

  test('may be an environment within the main table', async () => {
    await older().setMode('orvane')
    // Cuts from the header of the environment table to the end of the file, which works because
    // that table stands last, and writes an inline `env` into the main table instead.
    writeFileSync(codex, read(codex).replace(/\n\[mcp_servers.orvane.env\].*/s, 'env = { DEBUG = "1" }\n'))
    expect(await createSwitch().setMode('orvane')).not.toHaveProperty('error')
    // `env` cannot be both an inline value and a table, so the inline one is removed and DEBUG
    // moves to the new table.
    expect(codexServers()).toMatchObject({ orvane: { env: { DEBUG: '1', ORVANE_APP_BUNDLE_ID: 'com.tesselyn.app' } } })
  })

  test('leave no trace where there are none: an outdated block becomes a new one', async () => {
    writeFileSync(codex, '')
    const manager = createSwitch()
    await manager.setMode('orvane')
    const wanted = read(codex)
    // A quoted name, a blank line between the settings and an old order: none of these may show in
    // the renewed block.
    writeFileSync(codex, '[mcp_servers."orvane"]\nstartup_timeout_sec = 10\n\ncommand = "sh"\n')
    await manager.setMode('orvane')
    expect(read(codex)).toBe(wanted)
  })
})

test('comments below our block and the choices that Codex keeps in it survive every start', async () => {
  await createSwitch({ isPackaged: false, dataFolder: join(home.path(), 'older') }).setMode('orvane')
  const choice = '\n[mcp_servers.orvane.tools.playtest]\napproval_mode = "approve"\n'
  const below = '# off for now\n# [mcp_servers.notes]\n[mcp_servers.other]\ncommand = "other"\n'
  // Our sub-tables now stand on both sides of another server's table, so the edits cannot treat
  // our part of the file as one stretch.
  writeFileSync(codex, `${read(codex)}# my note\n${choice}${below}[mcp_servers.orvane.tools.glob]\nenabled = false\n`)

  const manager = createSwitch()
  await manager.setMode('orvane')
  // The note follows the last setting directly and still stays, since a table of ours ends at its
  // last setting.
  expect(read(codex)).toContain(`ORVANE_APP_BUNDLE_ID = "com.tesselyn.app"\n# my note\n${choice}${below}`)
  expect(read(codex)).not.toContain('older')
  const written = inodes()
  await manager.start()
  expect(inodes()).toEqual(written)

  await manager.setMode('off')
  // Switching off removes our tables with all sub-tables, also the one below `other`, but no
  // comment around them.
  expect(read(codex)).toBe(`# my note\n\n${below}`)
})

describe('a switch that fails', () => {
  // Each row has a file, its content and the expected message. The pattern for broken TOML allows
  // a single line only, because the parser's further lines quote the file.
  test.each<[string, () => string, string | Buffer, RegExp]>([
    ['cut-off JSON', () => claude, '{"mcpServers": {', /^Could not parse .*\.claude\.json: /],
    ['a JSON list', () => claude, '[]', /^Unexpected contents in .*: expected a JSON object$/],
    ['broken TOML', () => codex, 'key = "sk-secret"\n[mcp_servers.a\n', /^Could not parse .*config\.toml: .*line 2\)$/],
    ['another encoding', () => codex, Buffer.from('# café\n', 'latin1'), /^Could not read .*config\.toml/],
    ['servers in an inline table', () => codex, 'mcp_servers = { a = { command = "a" } }\n', /without breaking it/],
  ])('over a file with %s changes neither file and says why', async (_, file, content, error) => {
    writeFileSync(file(), content)
    // Read as bytes, since decoding the Latin-1 case as UTF-8 would replace its invalid byte and
    // could hide a change. Both files are compared, because a fault in one must also hold back the
    // edit of the other.
    const before = [readFileSync(claude), readFileSync(codex)]
    const status = await createSwitch().setMode('orvane')
    expect(status).toMatchObject({ mode: null, error: expect.stringMatching(error) })
    expect([readFileSync(claude), readFileSync(codex)]).toEqual(before)
  })

  test('between the two files loses no entry, also over a restart', async () => {
    // Codex's file can be read but not replaced: the name of a temporary file beside this one is too long.
    const target = join(home.path(), 'x'.repeat(250))
    renameSync(codex, target)
    symlinkSync(target, codex)
    const failed = await createSwitch().setMode('orvane')
    // Claude Code's file was already saved when Codex's failed, so one has lost its entries and
    // the other still has its block. The mode stays null because the switch did not complete.
    expect(failed).toMatchObject({ mode: null, clients: [{ nativeCount: 0 }, { nativeCount: 1 }] })
    // A new manager knows the entries only from the saved stash. Codex's block is still in place,
    // so its text does not change and the write that would fail is not attempted.
    expect(await createSwitch().setMode('native')).not.toHaveProperty('error')
    expect([readJson(claude), read(codex)]).toEqual([CLAUDE, STUDIO_BLOCK])
  })

  test('because the stash cannot be saved takes no entry out', async () => {
    // A folder under the name of the temporary file makes saving the settings fail. Entries may
    // leave the clients' files only after the stash is on disk.
    mkdirSync(join(dataFolder, `external-mcp.json.${process.pid}.tmp`), { recursive: true })
    expect(await createSwitch().setMode('off')).toHaveProperty('error')
    expect([readJson(claude), read(codex)]).toEqual([CLAUDE, STUDIO_BLOCK])
  })

  test('on another system, beside another server or after the end changes no file', async () => {
    // With the data folder as its home this manager finds no clients, so it occupies the socket
    // without touching the files under test.
    const first = createSwitch({ home: dataFolder })
    await first.setMode('orvane')
    const errors = [(await createSwitch({ platform: 'win32' }).setMode('off')).error]
    // Same data folder, hence the same socket, which the first manager still holds.
    errors.push((await createSwitch().setMode('orvane')).error)
    await first.dispose()
    errors.push((await first.setMode('orvane')).error)
    expect(errors).toEqual([
      'Orvane MCP is currently available on macOS only.',
      'Another Orvane MCP server is already listening.',
      'Orvane MCP has shut down.',
    ])
    expect([readJson(claude), read(codex)]).toEqual([CLAUDE, STUDIO_BLOCK])
  })
})

test('damaged settings are moved aside, not overwritten', async () => {
  mkdirSync(dataFolder)
  // The JSON is cut off but still contains a stashed entry, which overwriting would destroy.
  writeFileSync(join(dataFolder, 'external-mcp.json'), '{"stash": [{"raw": "precious')
  expect(await createSwitch().setMode('off')).toMatchObject({ mode: 'off' })
  const aside = readdirSync(dataFolder).filter((name) => /^external-mcp\.json\.unreadable-\d+$/.test(name))
  expect(aside.map((name) => read(join(dataFolder, name)))).toEqual(['{"stash": [{"raw": "precious'])
})

describe("Claude Code's lock", () => {
  const lock = () => `${claude}.lock`
  // Time moves only when the manager sleeps, so the three seconds pass at once. The callback runs
  // during each sleep and plays the part of Claude Code.
  function switchWhileLocked(whileWaiting = () => {}) {
    let time = 0
    async function sleep(ms: number) {
      time += ms
      whileWaiting()
    }
    return createSwitch({ clock: { now: () => time, sleep } }).setMode('off')
  }
  // A new folder carries the current time, so the lock counts as held.
  beforeEach(() => void mkdirSync(lock()))

  test('is waited for, so that neither edit is lost', async () => {
    // The other program saves its edit and then releases the lock. Had the manager read the file
    // before getting the lock, it would write back 7 startups instead of 8.
    await switchWhileLocked(() => {
      writeFileSync(claude, JSON.stringify({ ...CLAUDE, numStartups: 8 }))
      rmSync(lock(), { recursive: true })
    })
    expect(readJson(claude)).toMatchObject({ numStartups: 8 })
    expect([read(claude).includes('Roblox_Studio'), existsSync(lock())]).toEqual([false, false])
  })

  test('fails the switch while it is held, and is taken over once it is stale', async () => {
    // The age of a lock is measured with the real clock, not the injected one. A time one hour
    // ahead keeps it from turning stale however slowly the test runs.
    utimesSync(lock(), Date.now() / 1000 + 3600, Date.now() / 1000 + 3600)
    expect((await switchWhileLocked()).error).toMatch(/^Claude Code is writing/)
    // A switch that never got the lock must leave the holder's folder in place.
    expect([readJson(claude), existsSync(lock())]).toEqual([CLAUDE, true])
    // Dated to the start of 1970, the lock is far older than ten seconds and is removed on the
    // first try.
    utimesSync(lock(), 0, 0)
    expect(await switchWhileLocked()).not.toHaveProperty('error')
  })
})
