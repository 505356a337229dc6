import type { Answer, Reply, WebRequest } from '../service.ts'

/** A path, and the answer to it, which also gets what the pattern captures. */
export type Route = [path: RegExp, answer: (request: WebRequest, ...ids: string[]) => Reply | Promise<Reply>]

/** How Roblox's web APIs refuse a request. */
export const refusal = (status: number, code: number, message: string): Reply => ({
  status,
  body: { errors: [{ code, message }] },
})

export const answerBy =
  (routes: Route[]): Answer =>
  (request) => {
    for (const [path, answer] of routes) {
      const match = request.path.match(path)
      if (match) return answer(request, ...match.slice(1))
    }
    return refusal(404, 0, 'NotFound')
  }

/** The numbers in a query value such as "5,7". */
export const idsIn = (list = ''): number[] => list.split(',').map(Number)

export const hasEveryWord = (text: string, query = ''): boolean =>
  (query.toLowerCase().match(/\w+/g) ?? []).every((word) => text.toLowerCase().includes(word))
