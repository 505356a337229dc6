/** The outcome of a request to the maker's backend. It never throws. */
export type BackendResult =
  | { ok: true; status: number; data?: unknown; etag?: string }
  | { ok: 'not-modified'; status: 304 }
  | { ok: false; status: number; error: { code: string; message: string; [field: string]: unknown }; offline: boolean }

export interface BackendRequestOptions {
  /** Sends the session's token, unless false. */
  auth?: boolean
  retries?: number
  timeoutMs?: number
  etag?: string
  signal?: AbortSignal
}

export interface BackendClient {
  baseUrl(): string
  get(path: string, options?: BackendRequestOptions): Promise<BackendResult>
  post(path: string, body: unknown, options?: BackendRequestOptions): Promise<BackendResult>
}

/** The backend of local mode: to everything built on a backend it is out of reach. */
export function localOnlyBackend(message: string): BackendClient {
  const refuse = async (): Promise<BackendResult> => ({
    ok: false,
    status: 0,
    error: { code: 'upstream_unavailable', message },
    offline: true,
  })
  return { baseUrl: () => '', get: refuse, post: refuse }
}
