import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readBuildSettings } from './build-settings.ts'
import { resolveStackEnv, stackEnvFromDotenv } from './stack-env.ts'

const builtIn = { apiBaseUrl: 'api', updateFeedUrl: 'feed', posthogHost: 'host', posthogApiKey: 'key' }

test('the settings file wins over the environment, unless it leaves a name blank', () => {
  const settings = new Map([
    ['TESSELYN_FORCE_LOCAL', '1'],
    ['TESSELYN_API_BASE_URL', ' '],
    ['OTHER', 'x'],
  ])
  const processEnv = { TESSELYN_FORCE_LOCAL: '0', TESSELYN_API_BASE_URL: ' http://a ', TESSELYN_POSTHOG_HOST: '' }
  expect(stackEnvFromDotenv(settings, processEnv)).toEqual({
    TESSELYN_FORCE_LOCAL: '1',
    TESSELYN_API_BASE_URL: 'http://a',
  })
})

const analytics = { TESSELYN_POSTHOG_API_KEY: 'key', TESSELYN_POSTHOG_HOST: 'host' }

test.each([
  ['development', false, {}, { TESSELYN_API_BASE_URL: 'api' }],
  ['a packaged build', true, {}, { TESSELYN_API_BASE_URL: 'api', TESSELYN_UPDATE_FEED_URL: 'feed', ...analytics }],
  ['forced local mode', true, { TESSELYN_FORCE_LOCAL: '1', TESSELYN_API_BASE_URL: 'mine' }, {}],
  ['a switch that is not "1"', false, { TESSELYN_FORCE_LOCAL: 'true' }, { TESSELYN_API_BASE_URL: 'api' }],
  ['development with a key alone', false, { TESSELYN_POSTHOG_API_KEY: 'k' }, { TESSELYN_API_BASE_URL: 'api' }],
  [
    'development with analytics',
    false,
    { TESSELYN_POSTHOG_ALLOW_DEV: '1' },
    { TESSELYN_API_BASE_URL: 'api', ...analytics },
  ],
  [
    'forced local mode with a key of its own',
    true,
    { TESSELYN_FORCE_LOCAL: '1', TESSELYN_POSTHOG_API_KEY: 'k' },
    { TESSELYN_POSTHOG_API_KEY: 'k' },
  ],
])('%s', (_, isPackaged, env, resolved) => {
  expect(resolveStackEnv({ env, isPackaged, builtIn })).toEqual(resolved)
})

test('as the repository has it, a build is local and has no analytics key', () => {
  const builtIn = readBuildSettings(join(import.meta.dirname, '../../..'))
  expect(resolveStackEnv({ env: {}, isPackaged: true, builtIn })).toEqual({})
})
