/** Plays the maker's backend: accounts, metered runs, the signed configuration, release notes and feedback. */
import { createHash, randomUUID } from 'node:crypto'
import { isGatewayModel } from '../../src/shared/models.ts'
import { fieldsOf, textOf } from '../../src/shared/outside-data.ts'
import type { AuthUser, ChangelogEntry } from '../../src/shared/stack.ts'
import { type Reply, startService, type WebRequest } from '../web/service.ts'
import { createAccounts } from './accounts.ts'
import { createReleases } from './releases.ts'
import { signEnvelope } from './signing.ts'

export const ACCOUNTS_URL = 'https://accounts.orvane.test'
const NONCE_MS = 600_000

const FIRST_CONFIG = {
  config_version: 'c0',
  prompt_version: 'p0',
  prompts: {},
  skills: {},
  model_catalog: [],
  flags: {},
  renderer_override: null,
}

type Fields = Record<string, unknown>
type Endpoint<Caller> = (fields: Fields, request: WebRequest, caller: Caller) => Reply

const refusal = (status: number, code: string, message: string): Reply => ({ status, body: { code, message } })
const UNAUTHORIZED = refusal(401, 'unauthorized', 'Sign in to continue.')

/** Answers 304 to a caller that already holds this content. */
function tagged(request: WebRequest, content: unknown, body: unknown): Reply {
  const headers = { etag: `"${createHash('sha1').update(JSON.stringify(content)).digest('hex')}"` }
  return request.headers['if-none-match'] === headers.etag ? { status: 304, headers } : { headers, body }
}

/** Metered runs are routed to the model at `modelUrl`. */
export async function startBackend({ modelUrl = 'http://127.0.0.1:9' } = {}) {
  const tokens = { session: [] as string[], refresh: [] as string[], run: [] as string[] }
  const accounts = createAccounts(tokens)
  const releases = createReleases()
  const usedNonces = new Set<unknown>()
  /** The token of each run, by its id. */
  const runs = new Map<unknown, string>()
  let config: Fields = FIRST_CONFIG
  let published = 0
  let changelog: ChangelogEntry[] = []

  const me: Endpoint<AuthUser> = (_fields, _request, user) => ({
    body: { user, project_hash_salt: `salt-of-${user.user_id}`, server_time_ms: Date.now(), early_access: false },
  })
  const ofKnownRun: Endpoint<AuthUser> = (_fields, { path }) =>
    runs.has(decodeURIComponent(path.split('/')[2] ?? '')) ? { body: {} } : refusal(404, 'not_found', 'No such run.')

  const open: Record<string, Endpoint<AuthUser | undefined>> = {
    'POST /auth/start': ({ nonce }) => ({
      body: {
        authorize_url: `${ACCOUNTS_URL}/authorize?nonce=${nonce}`,
        expires_at_ms: Date.now() + NONCE_MS,
        server_time_ms: Date.now(),
      },
    }),
    'POST /auth/exchange'({ code, nonce }) {
      const wasStarted = requests.some(({ path, body }) => path === '/auth/start' && fieldsOf(body).nonce === nonce)
      if (!code || !wasStarted || usedNonces.has(nonce)) return refusal(400, 'invalid_request', 'Unknown sign-in.')
      usedNonces.add(nonce)
      return { body: accounts.openSession() }
    },
    'POST /auth/refresh'({ refresh_token }) {
      const session = accounts.refresh(refresh_token)
      return session ? { body: session } : UNAUTHORIZED
    },
    'POST /auth/logout'({ refresh_token }) {
      accounts.revoke(refresh_token)
      return { status: 204 }
    },
    'GET /config': (_, request) => tagged(request, config, signEnvelope({ server_time_ms: Date.now(), ...config })),
    'GET /changelog': (_, request) => tagged(request, changelog, { entries: changelog }),
    'GET /updates/renderer': () => ({
      body: signEnvelope({ server_time_ms: Date.now(), renderer: config.renderer_override }),
    }),
  }

  const signedIn: Record<string, Endpoint<AuthUser>> = {
    'GET /me': me,
    'POST /me/identity-sync': me,
    'POST /account/portal': ({ mode = 'profile' }) => ({
      body: { portal_url: `${ACCOUNTS_URL}/portal/${mode}?ticket=${randomUUID()}` },
    }),
    'POST /runs/start'({ run_id, model }) {
      const known = runs.get(run_id)
      const auth_token = known ?? `run_${randomUUID()}`
      if (!known) tokens.run.push(auth_token)
      runs.set(run_id, auth_token)
      const { config_version, prompt_version } = config
      const route = { provider: isGatewayModel(model) ? 'gateway' : 'openrouter', base_url: modelUrl, auth_token }
      return { body: { ...route, config_version, prompt_version, idempotent_replay: known !== undefined } }
    },
    'POST /runs/*/progress': ofKnownRun,
    'POST /runs/*/finish': ofKnownRun,
    'POST /feedback': () => ({ body: {} }),
    'POST /chats/title': ({ text }) => ({ body: { title: `About ${textOf(text).split(' ').slice(0, 4).join(' ')}` } }),
    'POST /docs/library': ({ library, query }) => ({
      body: {
        title: library,
        library_id: `/libraries/${textOf(library).toLowerCase()}`,
        text: `What the documentation of ${library} says about ${query}.`,
        stale: false,
        truncated: false,
        alternatives: [],
      },
    }),
  }

  const { url, requests, script, stop } = await startService((request) => {
    if (request.path.startsWith('/releases/')) return releases.answer(request)
    const name = `${request.method} ${request.path.replace(/^\/runs\/[^/]+\//, '/runs/*/')}`
    const fields = fieldsOf(request.body)
    const user = accounts.userOfSession(request.headers.authorization?.replace(/^Bearer /, ''))
    if (signedIn[name]) return user ? signedIn[name](fields, request, user) : UNAUTHORIZED
    return open[name]?.(fields, request, user) ?? refusal(404, 'not_found', 'No such endpoint.')
  })

  return {
    url,
    requests,
    /** Takes a path; "*" stands for a run's id. */
    script,
    /** All tokens that were issued, oldest first. */
    tokens,
    ...accounts.controls,
    /** Page bundles and the release feed. The launcher serves them as the update host. */
    releases,
    /** The link with which the browser comes back from this sign-in page. */
    authorize: (signInPage: string) =>
      `tesselyn://auth?code=${randomUUID()}&nonce=${new URL(signInPage).searchParams.get('nonce')}`,
    /** Replaces the configuration; what is left out is empty. The application finds it at its next refresh. */
    publish(fields: Fields) {
      published += 1
      config = { ...FIRST_CONFIG, config_version: `c${published}`, prompt_version: `p${published}`, ...fields }
    },
    publishChangelog(entries: ChangelogEntry[]) {
      changelog = entries
    },
    stop,
  }
}

export type StandInBackend = Awaited<ReturnType<typeof startBackend>>
