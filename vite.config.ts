import { createHash } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { MEDIA_ORIGIN } from './src/shared/build-settings.ts'

const policy = (inlineScript: string) =>
  Object.entries({
    'default-src': "'self'",
    'script-src': `'self' 'wasm-unsafe-eval' 'sha256-${createHash('sha256').update(inlineScript).digest('base64')}'`,
    'style-src': "'self' 'unsafe-inline'",
    'img-src': "'self' data: blob: https:",
    'font-src': "'self' data:",
    'worker-src': "'self' blob:",
    'connect-src': "'self' data: blob:",
    'media-src': `'self' data: blob: ${MEDIA_ORIGIN}`.trim(),
    'object-src': "'none'",
    'frame-src': "'none'",
    'base-uri': "'none'",
    'form-action': "'none'",
  })
    .map((directive) => directive.join(' '))
    .join('; ')

/** Puts the page's security policy into the built page, with the hash of its one inline script. */
const pagePolicy: Plugin = {
  name: 'page-policy',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const inlineScript = /<script>([\s\S]*?)<\/script>/.exec(html)?.[1]
      if (!inlineScript) throw new Error('index.html has lost the script that sets the theme.')
      // The browser hashes the script with LF line ends, whatever the file has.
      const meta = `<meta http-equiv="Content-Security-Policy" content="${policy(inlineScript.replaceAll('\r\n', '\n'))}" />`
      return html.replace('<title>', `${meta}\n    <title>`)
    },
  },
}

/**
 * What the page needs at its start, in a few scripts that the browser parses side by side; each takes what it imports
 * and no earlier one has. Left to itself the bundler makes one large script, and a request for every helper that it
 * shares with a later one. The styles stay together, since their order matters.
 */
const startChunks = Object.entries({
  styles: /\.css$/,
  react: /node_modules[\\/](react|react-dom|scheduler)[\\/]/,
  libraries: /node_modules/,
  base: /src[\\/](shared|ui[\\/](base|controls|transcript|account))[\\/]/,
  chat: /ui[\\/]chat[\\/]/,
  window: /./,
}).map(([name, test]) => ({ name: `start-${name}`, tags: ['$initial' as const], test }))

export default defineConfig({
  root: fileURLToPath(new URL('src/ui', import.meta.url)),
  base: './',
  plugins: [react(), pagePolicy],
  server: { host: '127.0.0.1' },
  build: {
    outDir: fileURLToPath(new URL('dist/page', import.meta.url)),
    emptyOutDir: true,
    target: 'chrome130',
    rolldownOptions: { output: { codeSplitting: { groups: startChunks } } },
  },
})
