import type { BuildSettings } from './build-settings.ts'

/** The service stack's settings: from the settings file, else from the environment. */
const STACK_VARIABLES = [
  'TESSELYN_API_BASE_URL',
  'TESSELYN_ACCOUNTS_URL',
  'TESSELYN_POSTHOG_API_KEY',
  'TESSELYN_POSTHOG_HOST',
  'TESSELYN_POSTHOG_ALLOW_DEV',
  'TESSELYN_UPDATE_FEED_URL',
  'TESSELYN_FORCE_LOCAL',
] as const

/** Only what is set, trimmed and never empty. */
export type StackEnv = Partial<Record<(typeof STACK_VARIABLES)[number], string>>

export function stackEnvFromDotenv(settings: ReadonlyMap<string, string>, processEnv: NodeJS.ProcessEnv): StackEnv {
  return onlySet((name) => settings.get(name)?.trim() || processEnv[name]?.trim())
}

/** The endpoints in force for this build. */
export function resolveStackEnv({
  env,
  isPackaged,
  builtIn,
}: {
  env: StackEnv
  isPackaged: boolean
  builtIn: Pick<BuildSettings, 'apiBaseUrl' | 'updateFeedUrl' | 'posthogHost' | 'posthogApiKey'>
}): StackEnv {
  const isForcedLocal = env.TESSELYN_FORCE_LOCAL === '1'
  const allowsDevAnalytics = env.TESSELYN_POSTHOG_ALLOW_DEV === '1'
  const hasPackagedDefaults = isPackaged && !isForcedLocal
  const analytics = (given: string | undefined, shipped: string) => {
    if (!isPackaged && !allowsDevAnalytics) return undefined
    return given ?? (hasPackagedDefaults || allowsDevAnalytics ? shipped : undefined)
  }
  const resolved: StackEnv = {
    TESSELYN_API_BASE_URL: isForcedLocal ? undefined : (env.TESSELYN_API_BASE_URL ?? builtIn.apiBaseUrl),
    TESSELYN_ACCOUNTS_URL: env.TESSELYN_ACCOUNTS_URL,
    TESSELYN_POSTHOG_API_KEY: analytics(env.TESSELYN_POSTHOG_API_KEY, builtIn.posthogApiKey),
    TESSELYN_POSTHOG_HOST: analytics(env.TESSELYN_POSTHOG_HOST, builtIn.posthogHost),
    TESSELYN_UPDATE_FEED_URL: env.TESSELYN_UPDATE_FEED_URL ?? (hasPackagedDefaults ? builtIn.updateFeedUrl : undefined),
  }
  return onlySet((name) => resolved[name])
}

function onlySet(settingOf: (name: keyof StackEnv) => string | undefined): StackEnv {
  const entries = STACK_VARIABLES.map((name) => [name, settingOf(name)] as const)
  return Object.fromEntries(entries.filter(([, value]) => value))
}
