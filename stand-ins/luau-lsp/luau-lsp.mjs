/**
 * Plays the Luau analyser and language server, with the same arguments and output. It knows real syntax errors and
 * nothing else. LUAU_LSP_FAULT makes it "warn", "hang", "crash" or "flood". Plain JavaScript, because a new one starts
 * for every script that is checked.
 */

import { readFileSync } from 'node:fs'
import { LuauState } from 'luau-web'

const FINDING = 'x.luau(2,1): LocalUnused: Again and again\n'

const luau = await LuauState.createAsync()
const [mode, ...args] = process.argv.slice(2)

/** The first syntax error: the compiler stops there, and tells the line only. */
function syntaxError(source) {
  try {
    const compiled = luau.loadstring(source, '=source')
    const [, line, message] = (typeof compiled === 'string' && compiled.match(/^source:(\d+): (.*)/s)) || []
    return line && { line: Number(line), message }
  } catch {
    return { line: 1, message: 'Exceeded allowed recursion depth; simplify your code to make it compile' }
  }
}

function analyze(file) {
  const error = syntaxError(readFileSync(file, 'utf8'))
  if (!error) return
  console.error(`${file}(${error.line},1): SyntaxError: ${error.message}`)
  process.exitCode = 1
}

async function serve() {
  const { createMessageConnection, StreamMessageReader, StreamMessageWriter } = await import('vscode-jsonrpc/node')
  const editor = createMessageConnection(
    new StreamMessageReader(process.stdin),
    new StreamMessageWriter(process.stdout),
  )
  const check = (uri, source) => {
    const error = syntaxError(source)
    const start = error && { line: error.line - 1, character: 0 }
    const diagnostics = error ? [{ range: { start, end: start }, severity: 1, message: error.message }] : []
    editor.sendNotification('textDocument/publishDiagnostics', { uri, diagnostics })
  }
  editor.onRequest('initialize', () => ({ capabilities: { textDocumentSync: 1 } }))
  editor.onRequest('shutdown', () => null)
  editor.onNotification('exit', () => process.exit())
  editor.onNotification('textDocument/didOpen', ({ textDocument }) => check(textDocument.uri, textDocument.text))
  editor.onNotification('textDocument/didChange', ({ textDocument, contentChanges }) =>
    check(textDocument.uri, contentChanges.at(-1).text),
  )
  editor.listen()
}

switch (process.env.LUAU_LSP_FAULT) {
  case 'hang':
    setInterval(() => {}, 60_000)
    break
  case 'crash':
    console.error('segmentation fault')
    process.exit(139)
    break
  case 'warn':
  case 'flood':
    process.stderr.write(FINDING.repeat(process.env.LUAU_LSP_FAULT === 'flood' ? 250_000 : 1))
    break
  default:
    if (mode === 'lsp') await serve()
    else analyze(args.at(-1))
}
