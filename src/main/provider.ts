/** The messages endpoint of a run. */
export interface ProviderEnv {
  /** Without "/v1" at its end: requests append the whole path. */
  baseUrl: string
  /** Empty when the user has no key. */
  authToken: string
  /** Left out, it is the user's own route. */
  kind?: 'openrouter' | 'gateway'
}
