import { request as httpRequest } from 'node:http'
import { ROBLOX_HOSTS } from './roblox/roblox-hosts.ts'
import { refusal } from './roblox/routes.ts'
import type { Answer } from './service.ts'

export const OPENROUTER = 'openrouter.ai'

/** Passes a request on to another server and streams its answer back. */
const forwardTo =
  (url: string): Answer =>
  ({ method, path, headers: { authorization = '' }, body }) =>
    new Promise((resolve) => {
      httpRequest(url + path, { method, headers: { authorization } }, (answer) =>
        resolve({ status: answer.statusCode, headers: answer.headers, body: answer }),
      )
        .on('error', () => resolve({ fault: 'resets' }))
        .end(JSON.stringify(body))
    })

const GUEST_REQUESTS_A_MINUTE = 10

/** Roblox soon refuses guests. */
function limited(answer: Answer): Answer {
  const times: number[] = []
  return (request) => {
    times.push(request.at)
    const isTooOften = times.filter((at) => request.at - at < 60_000).length > GUEST_REQUESTS_A_MINUTE
    return isTooOften ? refusal(429, 0, 'Too many requests') : answer(request)
  }
}

/** How each host answers while it has no script. To play another host, add its line here. */
export const defaultHosts = ({ modelUrl }: { modelUrl?: string }): Record<string, Answer> => ({
  ...ROBLOX_HOSTS,
  'economy.roblox.com': limited(ROBLOX_HOSTS['economy.roblox.com']),
  ...(modelUrl && { [OPENROUTER]: forwardTo(modelUrl) }),
})
