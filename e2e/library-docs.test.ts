import { expect, onTestFinished, test } from 'vitest'
import type { AgentSnapshot } from '../src/shared/studio.ts'
import { launchOrvane } from './launch.ts'

test("library docs come from the backend on the user's session, and its faults tell the agent to carry on", async () => {
  const orvane = await launchOrvane({ backend: true })
  onTestFinished(async () => void (await orvane.kill()))
  await orvane.signIn()
  const { defaultModel } = (await orvane.bridge('connect')) as AgentSnapshot

  orvane.backend.script('/docs/library', [
    { fault: 'resets' },
    { fault: 'resets' },
    { status: 429, body: { code: 'rate_limited', message: 'Slow down.', retry_after_ms: 600_000 } },
    { body: '<html>Sign in</html>' },
  ])
  const lookUp = (query: string) => ({
    calls: [{ name: 'mcp__orvane__library_docs', input: { library: 'Fusion', query } }],
  })
  orvane.model.script(['down', 'limited', 'html', 'Computed'].map(lookUp))
  await orvane.bridge('run', 'Use Fusion', defaultModel, 'ask', undefined, 'docs')
  await orvane.events.until(({ type }) => type === 'done')

  expect(orvane.events.flatMap((event) => (event.type === 'tool-result' ? event.preview : []))).toEqual([
    expect.stringMatching(/^Error: Library docs need an internet connection.* Do not retry\./),
    expect.stringMatching(/^Error: Slow down\. Try again in about 10 min\. Do not retry\./),
    expect.stringMatching(/^Error: .* Do not retry\./),
    expect.stringContaining('What the documentation of Fusion says about Computed.'),
  ])
  const asked = orvane.backend.requests.findLast(({ path }) => path === '/docs/library')
  expect(asked?.headers.authorization).toBe(`Bearer ${orvane.backend.tokens.session.at(-1)}`)
})
