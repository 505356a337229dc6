import { once } from 'node:events'
import { createRequire } from 'node:module'
import { pathToFileURL } from 'node:url'
import { Worker } from 'node:worker_threads'
import { type CallUsage, contextTokensOf } from '../../../shared/context-window.ts'

/** A long chat takes seconds to read, so a thread of its own does that and returns only the figures. */
const READER = `
const { parentPort, workerData } = require('node:worker_threads')
import(workerData.library)
  .then(({ getSessionMessages }) => getSessionMessages(workerData.sessionId, { dir: workerData.folder }))
  .then((messages) => {
    const answers = messages.filter((one) => one.type === 'assistant' && !one.parent_tool_use_id)
    parentPort.postMessage(answers.map((one) => one.message?.usage))
  })
`

/** The tokens of a saved session at its last reply. Undefined when the session cannot be read. */
export async function lastContextTokens(sessionId: string, folder: string): Promise<number | undefined> {
  if (!sessionId.trim()) return
  try {
    const library = pathToFileURL(createRequire(import.meta.url).resolve('@anthropic-ai/claude-agent-sdk')).href
    const reader = new Worker(READER, { eval: true, workerData: { library, sessionId, folder } })
    const [usages] = (await once(reader, 'message')) as [(CallUsage | undefined)[]]
    return usages.map(contextTokensOf).findLast((tokens) => tokens > 0)
  } catch (cause) {
    console.warn('[agent] session not read', { sessionId, cause })
  }
}
