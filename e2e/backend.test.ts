import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { ChatRecord } from '../src/shared/chats.ts'
import { DEFAULT_PICKER_MODEL, findModel } from '../src/shared/models.ts'
import { fieldsOf } from '../src/shared/outside-data.ts'
import type { AgentSnapshot } from '../src/shared/studio.ts'
import type { Orvane } from './launch.ts'
import { button, launchForTest, runToEnd, startRun } from './test-steps.ts'

async function launchSignedIn() {
  const orvane = await launchForTest({ backend: true })
  await orvane.signIn()
  return orvane
}

const bodiesOf = ({ backend }: Orvane, pathEnd: string) =>
  backend.requests.filter(({ path }) => path.endsWith(pathEnd)).map(({ body }) => fieldsOf(body))

const propertiesOf = ({ analytics }: Orvane, name: string) =>
  analytics.events.filter(({ event }) => event === name).map(({ properties }) => properties)

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))

test('a user signs in, has a run metered and signs out, and no token is left anywhere in the clear', async () => {
  const orvane = await launchSignedIn()
  const { backend, model, bridge, stack, analytics } = orvane
  expect(await stack('getAccount')).toMatchObject({ signedIn: true, me: { user: { username: 'robin_builds' } } })

  const { id: chatId } = (await bridge('createChat', { projectId: 'p', projectName: 'Doors' })) as ChatRecord
  await bridge('appendChatMessage', { chatId, role: 'user', text: 'Build a door that opens for friends' })
  const edits = [{ old_string: '', new_string: 'print(1)\nprint(2)' }]
  const input = { target_file: 'game.ServerScriptService.Door', class_name: 'Script', edits }
  model.script([{ calls: [{ name: 'mcp__orvane__edit_script', input }] }])
  expect(await runToEnd(orvane, chatId)).toBe('done')
  await expect.poll(() => bridge('getChat', chatId)).toMatchObject({ title: 'About Build a door that' })
  await expect.poll(() => bodiesOf(orvane, '/finish')).toHaveLength(1)
  const readDataFolder = () =>
    new Map(
      filesIn(orvane.dataFolder)
        .filter((file) => !/browser|\.tmp$/.test(file))
        .map((file) => [file, readFileSync(file, 'latin1')]),
    )
  // Read again when a file goes away meanwhile, as those of the agent runtime do at its end.
  const stored = await vi.waitFor(readDataFolder)

  await stack('signOut')
  await expect(startRun(orvane)).rejects.toThrow('Sign in to start a run.')
  await orvane.quit()

  const hash = expect.stringMatching(/^[0-9a-f]{64}$/)
  expect(bodiesOf(orvane, '/runs/start')).toMatchObject([{ mode: 'agent', project_hash: hash, chat_hash: hash }])
  expect(new Set(model.keys)).toEqual(new Set(backend.tokens.run))
  const [finish] = bodiesOf(orvane, '/finish')
  expect(finish).toMatchObject({
    outcome: 'completed',
    client_cost_usd_micro: expect.stringMatching(/^[1-9]\d*$/),
    tools: [{ tool_name: 'mcp__orvane__edit_script', ok: true, edit_count: 1, lines_changed: 2 }],
  })
  expect(finish?.tokens_out).toBeGreaterThan(0)
  expect(bodiesOf(orvane, '/auth/logout')).toEqual([{ refresh_token: backend.tokens.refresh[0] }])

  expect(analytics.events.map(({ event }) => event)).toEqual(
    expect.arrayContaining(['app_launched', '$identify', 'signed_in', 'run_started', '$ai_generation', 'signed_out']),
  )
  expect(propertiesOf(orvane, 'run_finished')).toMatchObject([{ outcome: 'completed', tool_count: 1, had_edit: true }])
  const sent = JSON.stringify(analytics.requests)
  expect(sent).not.toMatch(new RegExp(`Build a door|ServerScriptService|${chatId}`))
  const everything = [...stored.values(), ...orvane.log, sent, JSON.stringify(orvane.events)].join('\n')
  expect([...stored.keys()]).toContain(join(orvane.dataFolder, 'auth-session.enc'))
  expect(Object.values(backend.tokens).flatMap((tokens) => tokens.filter((one) => everything.includes(one)))).toEqual(
    [],
  )
})

test('a session outlasts a restart, and ends when its refresh is refused', async () => {
  const first = await launchSignedIn()
  await first.quit()

  const { stack, backend, dataFolder, quit } = await launchForTest({ backend: true, dataFolder: first.dataFolder })
  const refreshAccount = () => stack('getAccount', { refresh: true, force: true })
  expect(await refreshAccount()).toMatchObject({ signedIn: true, fresh: true })
  first.backend.expireSessions()
  expect(await refreshAccount()).toMatchObject({ signedIn: true, fresh: true })
  expect(backend.tokens.refresh).toHaveLength(1)

  backend.expireSessions()
  backend.revokeRefreshTokens()
  expect(await refreshAccount()).toMatchObject({ signedIn: false, me: null })
  expect(await stack('getAuthState')).toMatchObject({ error: 'You were signed out. Sign in again to keep going.' })
  await quit()
  expect(readdirSync(dataFolder)).not.toContain('auth-session.enc')
})

test('each run is finished once with its true outcome: after a wait, stopped, failed, or cut off by a sign-out or a quit', async () => {
  const orvane = await launchSignedIn()
  const { backend, model, bridge, events } = orvane
  const finishes = (count: number) => expect.poll(() => bodiesOf(orvane, '/finish')).toHaveLength(count)

  backend.script('/runs/start', [{ status: 503 }, { fault: 'resets' }, { status: 502 }])
  expect(await runToEnd(orvane)).toBe('done')
  expect(events).toContainEqual({ type: 'waiting', reason: 'network' })
  await finishes(1)

  model.script([{ text: 'I begin.', fault: 'stalls' }])
  await (await startRun(orvane)).next('text-delta')
  await bridge('stop')
  await finishes(2)

  model.script([{ status: 403 }])
  expect(await runToEnd(orvane)).toBe('error')
  await finishes(3)

  model.script([{ text: 'I begin.', fault: 'stalls' }])
  await (await startRun(orvane)).next('text-delta')
  await orvane.stack('signOut')
  expect(bodiesOf(orvane, '/finish')).toHaveLength(4)
  await orvane.signIn()

  model.script([{ text: 'I begin.', fault: 'stalls' }])
  await (await startRun(orvane)).next('text-delta')
  expect(await orvane.quit()).toBe(0)

  const outcomes = ['completed', 'aborted', 'error', 'aborted', 'aborted']
  expect(bodiesOf(orvane, '/finish').map(({ outcome }) => outcome)).toEqual(outcomes)
  const runIds = new Set(bodiesOf(orvane, '/runs/start').map(({ run_id }) => run_id))
  expect(backend.requests.map(({ path }) => path).filter((path) => path.endsWith('/finish'))).toEqual(
    [...runIds].map((runId) => `/runs/${runId}/finish`),
  )
  expect(propertiesOf(orvane, 'run_finished').map(({ outcome }) => outcome)).toEqual(outcomes)
  expect(propertiesOf(orvane, 'run_finished')[2]).toMatchObject({ error_kind: 'model_unavailable' })
  expect(propertiesOf(orvane, '$exception')).toMatchObject([{ source: 'agent_run_error' }])
})

test('a published configuration changes the models, the prompt and the banner, and holds with the backend down', async () => {
  const orvane = await launchSignedIn()
  const modelsOf = async ({ bridge }: Orvane) =>
    ((await bridge('connect')) as AgentSnapshot).availableModels.map(({ label }) => label)
  expect(await modelsOf(orvane)).not.toContain('Brand New')

  const known = findModel(DEFAULT_PICKER_MODEL)
  orvane.backend.publish({
    model_catalog: [known, { ...known, id: 'new/one', label: 'Brand New' }, { ...known, id: 'old/one', label: 'Old' }],
    prompts: { doors: 'Doors open inwards.' },
    flags: { 'orvane.banner': '{"id":"b1","text":"Slow today."}', 'orvane.disabled_models': 'old/one' },
  })
  await orvane.stack('checkForUpdates')
  const published = [known?.label, 'Brand New', 'Orvane Lite']
  await expect.poll(() => modelsOf(orvane), { timeout: 60_000 }).toEqual(published)
  await orvane.page.getByText('Slow today.').waitFor()
  await runToEnd(orvane)
  expect(JSON.stringify(orvane.model.requests[0]?.system)).toContain('Doors open inwards.')
  await orvane.quit()

  const env = { TESSELYN_API_BASE_URL: orvane.backend.url }
  const offline = await launchForTest({ backend: true, dataFolder: orvane.dataFolder, env })
  expect(await modelsOf(offline)).toEqual(published)
  expect(await offline.stack('getAuthState')).toMatchObject({ status: 'signed-in' })
})

test('with consent off nothing reaches analytics, not even the launch', async () => {
  const first = await launchForTest({ backend: true })
  await first.stack('setConsent', { operationalTelemetry: false })
  await first.quit()

  const orvane = await launchForTest({ backend: true, dataFolder: first.dataFolder })
  await orvane.signIn()
  expect(await runToEnd(orvane)).toBe('done')
  await orvane.stack('reportError', { message: 'Broken' })
  await orvane.quit()
  expect(first.analytics.events).not.toEqual([])
  expect(orvane.analytics.requests).toEqual([])
})

test('a backend and an analytics service that hang do not hold up a quit', async () => {
  const orvane = await launchSignedIn()
  orvane.model.script([{ text: 'I begin.', fault: 'stalls' }])
  await (await startRun(orvane)).next('text-delta')
  orvane.backend.script('/runs/*/finish', [{ fault: 'hangs' }])
  orvane.analytics.script('/i/v1/analytics/events', Array(20).fill({ fault: 'hangs' }))
  const start = Date.now()
  expect(await orvane.quit()).toBe(0)
  // The request for the finish alone would be given fifteen seconds.
  expect(Date.now() - start).toBeLessThan(14_000)
})

test('a sign-out holds what waits in the chats, and it goes on when the next user has signed in', async () => {
  const orvane = await launchSignedIn()
  const { page, model, events, backend } = orvane
  const composer = page.getByRole('textbox', { name: 'Message' })
  const send = async (text: string) => {
    await composer.fill(text)
    await composer.press('Enter')
  }
  await button(page, 'Send').waitFor()
  for (const place of ['shop', 'bank']) {
    model.script([{ text: `I begin the ${place}.`, fault: 'stalls' }])
    await send(`Build a ${place}`)
    await page.getByText(`I begin the ${place}.`).waitFor()
    await send(`Then paint the ${place}`)
    await page.getByRole('list', { name: 'Queued messages' }).getByText('Next step').waitFor()
    await page.keyboard.press('Control+n')
  }

  await button(page, 'Customize').click()
  await button(page, 'Account').click()
  await button(page, 'Sign out').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }).click()
  // The settings, which close now, offer it as well.
  await expect.poll(() => button(page, 'Login with Roblox').count()).toBe(1)
  const asked = () => model.requests.map(({ messages }) => JSON.stringify(messages.at(-1)))
  expect(asked()).toHaveLength(2)
  expect(bodiesOf(orvane, '/runs/start')).toHaveLength(2)

  backend.setUser({ user_id: 'user_other', display_name: 'Kim' })
  await orvane.signIn()
  await expect.poll(() => bodiesOf(orvane, '/runs/start')).toHaveLength(4)
  await expect.poll(() => events.filter(({ type }) => type === 'done'), { timeout: 60_000 }).toHaveLength(2)
  expect(asked().slice(2).join()).toMatch(/Then paint the (shop|bank).*Then paint the (shop|bank)/s)
})
