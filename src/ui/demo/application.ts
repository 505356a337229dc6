import type { Ask } from '../../shared/channels.ts'
import type { DemoSettings } from './address.ts'
import { createAgent } from './agent.ts'
import { createChats, type Seeds } from './chats.ts'
import { createPageWire, type Family, type PageHandlers } from './page-wire.ts'
import { createRuns, type RunsOptions } from './runs.ts'
import { runDemo } from './scenarios/run-demo.ts'
import { runMock } from './scripts/play.ts'
import { snapshotFor } from './snapshots.ts'
import { installMockStack } from './stack.ts'

/** When Studio is seen to start and to answer, in the scenario "onboarding". */
const STUDIO_STARTS_MS = 1400
const STUDIO_ANSWERS_MS = 4200

/** More time than a browser takes to begin with a download. */
const DOWNLOAD_START_MS = 10_000

/** There is no main process that writes the file, so the browser does. */
function download({ name, contents }: Ask<'shell:saveDownload'>) {
  const url = URL.createObjectURL(new Blob([contents], { type: 'application/octet-stream' }))
  Object.assign(document.createElement('a'), { href: url, download: name }).click()
  setTimeout(() => URL.revokeObjectURL(url), DOWNLOAD_START_MS)
  return { ok: true as const, path: name }
}

const WINDOW: PageHandlers<Family<'shell' | 'lsp'>> = {
  'shell:setTitleBarTheme': () => {},
  'shell:titleBarDoubleClick': () => {},
  'shell:isFullScreen': () => false,
  'shell:completeOnboarding': () => {},
  'shell:ensureWorkingSize': () => {},
  'shell:resetOnboarding': () => {},
  'shell:saveDownload': download,
  'shell:notifyNeedsInput': () => {},
  'shell:attentionNeedsInput': () => {},
  'shell:setFocusNeedsInputShortcut': () => ({ ok: true }),
  'lsp:start': () => ({ ok: true }),
}

export interface DemoApplicationOptions extends Seeds {
  settings: DemoSettings
  judge?: RunsOptions['judge']
}

/** Replaces the main process in demo mode: invented chats, a Studio that never fails, scripted runs. */
export function createDemoApplication({ settings, judge, ...seeds }: DemoApplicationOptions) {
  const { scenario } = settings
  const wire = createPageWire()
  const { raw, answer, push } = wire
  const runs = createRuns({ push, judge })
  const chats = createChats(seeds)

  const isOnboarding = scenario === 'onboarding'
  let onboardingStudioRunning = false
  if (isOnboarding) {
    setTimeout(() => {
      onboardingStudioRunning = true
    }, STUDIO_STARTS_MS)
    setTimeout(() => push('agent:snapshot', snapshotFor(settings, 'populated')), STUDIO_ANSWERS_MS)
  }

  const agent = createAgent({
    settings,
    runs,
    connect: () =>
      scenario === 'connecting'
        ? new Promise(() => {})
        : snapshotFor(settings, isOnboarding ? 'disconnected' : scenario),
    isStudioRunning: () => !isOnboarding || onboardingStudioRunning,
    play: (request) =>
      scenario === 'demo'
        ? runDemo(settings, runs, request)
        : runMock({ settings, runs, isAllowed: agent.isAllowed }, request),
  })
  answer(WINDOW)
  answer(chats.handlers)
  answer(agent.handlers)
  const updates = installMockStack(settings, wire)

  return { raw, answer, push, runs, chats: chats.chats, images: agent.images, updates }
}
