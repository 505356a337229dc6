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

export default defineConfig({
  root: fileURLToPath(new URL('src/ui', import.meta.url)),
  base: './',
  plugins: [react(), pagePolicy],
  server: { host: '127.0.0.1' },
  build: {
    outDir: fileURLToPath(new URL('dist/page', import.meta.url)),
    emptyOutDir: true,
    target: 'chrome130',
    // Otherwise each helper that the first script shares with a later one becomes a request of its own at the start.
    rolldownOptions: { output: { codeSplitting: { groups: [{ name: 'start', tags: ['$initial'] }] } } },
  },
})
