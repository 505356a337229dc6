// Builds into dist/ what `npm start` and the installed application run.
import { rmSync } from 'node:fs'
import { build, type InlineConfig } from 'vite'

const quiet: InlineConfig = { configFile: false, logLevel: 'warn' }

const mainProcess: InlineConfig = {
  ...quiet,
  // Read from one file it is there sooner than from its many.
  ssr: { noExternal: ['puppeteer-core'] },
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'dist/main',
    rolldownOptions: {
      input: { chromium: 'src/platform/chromium/main.ts', electron: 'src/platform/electron/main.ts' },
      external: ['electron'],
      output: { entryFileNames: '[name].js', chunkFileNames: '[name].js' },
    },
  },
}

/** A script that is given to a page whole. */
const pageScript = (entry: string, file: string, format: 'iife' | 'cjs'): InlineConfig => ({
  ...quiet,
  build: {
    target: 'chrome130',
    outDir: 'dist/bridge',
    emptyOutDir: false,
    lib: { entry, name: 'orvane', formats: [format], fileName: () => file },
    rolldownOptions: { external: ['electron'] },
  },
})

rmSync('dist', { recursive: true, force: true })
await Promise.all([
  // The page has its own settings. It is read from the disk, so large files do no harm.
  build({ logLevel: 'warn', build: { chunkSizeWarningLimit: 10_000 } }),
  build(mainProcess),
  build(pageScript('src/platform/chromium/page/beside-page.ts', 'beside-page.js', 'iife')),
  build(pageScript('src/platform/chromium/page/page-objects.ts', 'page-objects.js', 'iife')),
  build(pageScript('src/platform/electron/preload.ts', 'preload.cjs', 'cjs')),
])
