import { expect, test } from 'vitest'
import { installErrorHandlers } from '../../app/crash-handlers.ts'
import { createFailures } from '../../app/launch-fixture.ts'
import { type RemoteStackOptions, startRemoteStack } from '../stack-fixture.ts'
import { type EventName, sanitize } from './property-guard.ts'

async function startWithAnalytics(options?: RemoteStackOptions) {
  const started = await startRemoteStack({ ...options, env: { TESSELYN_POSTHOG_API_KEY: 'phc_test' } })
  /** All that was sent, once the stack has ended. */
  async function sent() {
    await started.stack.dispose()
    return started.analytics.events
  }
  return { ...started, sent }
}

test.each<[EventName, object, object]>([
  ['run_started', { model: 'z-ai/glm', task: 'Build', constructor: 'x' }, { model: 'z-ai/glm' }],
  ['run_started', { model: 'a/b/c', mode: 'two\nlines', has_images: 'yes', app_version: '1' }, { app_version: '1' }],
  ['run_finished', { duration_ms: Number.NaN, turns: 0, error_kind: undefined }, { turns: 0 }],
  ['studio_connect_failed', { reason: 'see https://h' }, {}],
  ['skill_activated', { skill_id: 'game.Workspace.Door' }, {}],
  ['studio_connected', { project_hash: 'A'.repeat(64) }, {}],
  ['$ai_generation', { $ai_input: 'Build', $ai_output_choices: 'Done', $ai_latency: 2 }, { $ai_latency: 2 }],
])('of %s with %j only what is registered passes', (event, given, kept) => {
  expect(sanitize(event, given)).toStrictEqual(kept)
})

test('events follow the user: the device, then the account, then the device again', async () => {
  const { stack, signIn, sent, home } = await startWithAnalytics()
  await signIn()
  await stack.signOut()
  for (const step of ['mcp', 'my own words']) stack.reportOnboarding({ action: 'step_completed', step })
  await signIn()
  const events = await sent()
  const device = events.find(({ event }) => event === 'app_launched')?.distinct_id
  const told = events.map(({ event, distinct_id, properties: { alias = '' } }) =>
    `${event} ${distinct_id} ${alias}`.trim(),
  )
  const signingIn = [`$create_alias user-1 ${device}`, '$identify user-1', 'signed_in user-1']
  expect(told.sort()).toEqual(
    [
      `app_launched ${device}`,
      ...signingIn,
      '$create_alias user-1 robin@example.com',
      'signed_out user-1',
      `onboarding_step_completed ${device}`,
      ...signingIn,
    ].sort(),
  )

  const restarted = await (await startWithAnalytics({ home })).sent()
  expect(restarted.map(({ event }) => event)).not.toContain('signed_in')
  expect(restarted).toContainEqual(expect.objectContaining({ event: 'app_launched', distinct_id: device }))
})

test('what happens while consent is off is never sent, also not later', async () => {
  const { stack, signIn, sent } = await startWithAnalytics()
  stack.consent.setOperationalTelemetry(false)
  await signIn()
  stack.telemetry.captureError('agent_run_error', { message: 'Broken' })
  stack.consent.setOperationalTelemetry(true)
  stack.telemetry.captureChatCreated()
  expect((await sent()).filter(({ event }) => event !== 'app_launched')).toMatchObject([
    { event: 'chat_created', distinct_id: 'user-1', properties: { config_version: 'c0', environment: 'production' } },
  ])
})

test('crashes are reported without secrets or paths before the application ends', async () => {
  const { stack, shell, analytics } = await startWithAnalytics()
  const failures = createFailures()
  const exitCode = new Promise((exit) => {
    installErrorHandlers({ app: { ...shell.app, exit }, failures, telemetry: stack.telemetry, save: async () => {} })
  })
  shell.desktop.childGone('GPU')
  failures.emit('unhandledRejection', 'just text', Promise.resolve())
  failures.emit('uncaughtException', new TypeError('fetch failed with Bearer s3cret in /home/robin/place'))
  expect(await exitCode).toBe(1)

  const reports = () =>
    analytics.events.filter(({ event }) => event === '$exception').map(({ properties }) => properties)
  await expect.poll(reports).toHaveLength(3)
  expect(reports().sort((a, b) => String(a.source).localeCompare(String(b.source)))).toMatchObject([
    { source: 'child_process_gone', $exception_list: [{ value: 'child-process-gone: GPU crashed (exitCode 9)' }] },
    {
      source: 'uncaught_exception',
      error_kind: 'network',
      $exception_list: [{ type: 'TypeError', value: 'fetch failed with Bearer <secret> in <path>' }],
    },
    { source: 'unhandled_rejection', $exception_list: [{ type: 'NonErrorThrown', value: 'just text' }] },
  ])
  for (const secret of ['s3cret', 'robin', process.cwd()]) expect(JSON.stringify(reports())).not.toContain(secret)
})
