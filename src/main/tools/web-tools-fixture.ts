import { onTestFinished } from 'vitest'
import { startWeb } from '../../../stand-ins/web/web.ts'
import { scriptedStudio } from '../studio/scripted-studio-fixture.ts'
import { createToolServices } from './services.ts'
import { connectTools } from './tool-fixture.ts'

/** For one test: the tools before the stand-in web, with empty caches and a clock that only the test moves. */
export async function openWebTools(options: Parameters<typeof connectTools>[1] = {}) {
  const web = await startWeb()
  onTestFinished(web.stop)
  const clock = { time: Date.parse('2026-01-01'), waits: [] as number[] }
  const services = createToolServices({
    fetch: web.fetch,
    now: () => clock.time,
    sleep: async (ms) => void clock.waits.push(ms),
  })
  return { web, clock, ...(await connectTools(await scriptedStudio(() => 'ok'), { services, ...options })) }
}
