// Compares Orvane with the bare browser under it, in one run.
import { needBrowser } from './need-browser.ts'

needBrowser()
console.log('Building Orvane, then measuring …')
await import('./build.ts')
await import('../bench/window.ts')
process.exit()
