import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { UNIX_ONLY_TESTS } from './scripts/unix-only-tests.ts'
import { findBrowser } from './src/platform/chromium/programs.ts'

/** A busy machine takes ten times as long as a quiet one, and a test that fails for it tells nothing. */
const patience = { testTimeout: 240_000, hookTimeout: 120_000, expect: { poll: { timeout: 10_000 } } }

const leftOut = process.platform === 'win32' ? UNIX_ONLY_TESTS : []

export default defineConfig({
  test: {
    // Read from here only: minutes may pass until each worker has its page.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          name: 'unit',
          setupFiles: ['vitest.setup.ts'],
          include: ['src/**/*.test.ts', 'stand-ins/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: ['**/*.browser.test.*', ...leftOut],
          ...patience,
        },
      },
      {
        plugins: [react()],
        // A package that only turns up during a test reloads the page under it and fails the test.
        optimizeDeps: {
          include: [
            '@base-ui/react/*',
            'axe-core',
            'lucide-react',
            'mermaid',
            'react-dom/client',
            'shiki/core',
            'shiki/engine/javascript',
            'shiki/langs/json.mjs',
            'shiki/langs/luau.mjs',
            'shiki/themes/github-dark.mjs',
            'shiki/themes/github-light.mjs',
            'vitest-browser-react',
          ],
        },
        test: {
          name: 'page',
          setupFiles: ['vitest.setup.ts'],
          include: ['src/ui/**/*.browser.test.tsx'],
          ...patience,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findBrowser() } }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 800 } }],
          },
        },
      },
      {
        test: {
          name: 'e2e',
          setupFiles: ['vitest.setup.ts'],
          include: ['e2e/**/*.test.ts'],
          exclude: leftOut,
          globalSetup: ['e2e/build.ts'],
          // After the others, and few at a time: each starts a browser, Studio and the model.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          ...patience,
        },
      },
    ],
  },
})
