import { type IncomingMessage, request } from 'node:http'
import { json } from 'node:stream/consumers'
import { isRecord } from '../../shared/outside-data.ts'

/** The adapter's answer: `error` when it is not `ok`, and the fields of the route. */
export interface BlenderReply {
  ok: boolean
  error?: string
  /** The answer comes from a new Blender: the earlier scene and variables are gone. */
  restarted?: true
  /** Blender was shut down after it got the request, so how far it came is unknown. */
  cutOff?: true
  [field: string]: unknown
}

export interface AdapterAddress {
  port: number
  token: string
}

/** One exchange with the adapter. Not `fetch`, which gives up after 300 s while a run may take 600. */
export async function postToAdapter(
  { port, token }: AdapterAddress,
  path: string,
  body: object,
  signal?: AbortSignal,
): Promise<BlenderReply> {
  const headers = { 'X-Orvane-Token': token, 'Content-Type': 'application/json' }
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    request({ host: '127.0.0.1', port, path, method: 'POST', headers, signal, agent: false }, resolve)
      .on('error', reject)
      .end(JSON.stringify(body))
  })
  const reply = await json(response)
  if (!isRecord(reply)) throw new Error('The answer is not a JSON object')
  return { ...reply, ok: reply.ok === true }
}
