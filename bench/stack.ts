// What the service stack costs: at the start when its backend hangs, and when it redacts a long transcript.
import { join } from 'node:path'
import { startApplication } from '../e2e/application.ts'
import { launchOrvane } from '../e2e/launch.ts'
import { openedPage } from '../e2e/opened-page.ts'
import { redactSecrets } from '../src/main/stack/telemetry/redaction.ts'
import { startService } from '../stand-ins/web/service.ts'
import { compare, median } from './compare.ts'

const TRANSCRIPT_CHARS = 400_000

for (const [name, piece] of [
  ['prose with secrets', 'I am robin@example.com, see https://a.example/x?key=1 and open the door for Bearer abc.\n'],
  ['one word', 'a'],
  ['beginnings of tokens', 'eyJ-'],
] as const) {
  const text = piece.repeat(TRANSCRIPT_CHARS / piece.length)
  const times = Array.from({ length: 9 }, () => {
    const start = performance.now()
    redactSecrets(text)
    return performance.now() - start
  })
  console.log(`Redacting 400,000 characters (${name}): ${median(times).toFixed(1)} ms`)
}

// Both kinds of start use this data folder. It holds a session and a configuration, as that of a returning user does.
const signedIn = await launchOrvane({ backend: true })
await signedIn.signIn()
await signedIn.quit()
const { dataFolder } = signedIn

async function start(env: Record<string, string>, status: string): Promise<number> {
  const begin = performance.now()
  const { end } = startApplication({ dataFolder, env })
  const page = await openedPage(join(dataFolder, 'browser'))
  const answer = await page.evaluate('stackBridge.getAuthState().then(({ status }) => status)')
  const time = performance.now() - begin
  await end('SIGTERM')
  if (answer !== status) throw new Error(`The page was told "${answer}", not "${status}".`)
  return time
}

const hanging = await startService(() => ({ fault: 'hangs' }))
const remote = { TESSELYN_API_BASE_URL: hanging.url, TESSELYN_POSTHOG_HOST: hanging.url, TESSELYN_POSTHOG_API_KEY: 'k' }
await compare(
  'Start until the page answers, with backend and analytics hanging, against local mode',
  { rounds: 9, aim: 1.05 },
  () => start(remote, 'signed-in'),
  () => start({}, 'signed-out'),
)
process.exit()
