import type { BackendClient, BackendFailure, BackendResult } from './backend.ts'

export const answered = (data?: unknown): BackendResult => ({ ok: true, status: 200, data })

/** Status 0 is a backend that cannot be reached. */
export const failed = (status: number, code = 'upstream_unavailable', fields = {}): BackendFailure => ({
  ok: false,
  status,
  offline: status === 0,
  error: { code, message: `The backend says ${code}.`, ...fields },
})

/** A backend without a network, for tests that move the clock. */
export function scriptedBackend(answer: (path: string) => BackendResult | Promise<BackendResult>) {
  const calls: { path: string; body: unknown; atMs: number }[] = []
  const send = async (path: string, body?: unknown) => {
    calls.push({ path, body, atMs: Date.now() })
    return answer(path)
  }
  const backend: BackendClient = { baseUrl: () => '', get: (path) => send(path), post: send }
  return { backend, calls }
}
