// Compares Orvane with the bare programs under it, and measures it with a long history and a big place.
import { needBrowser } from './need-browser.ts'

needBrowser()
console.log('Building Orvane, then measuring …')
await import('./build.ts')
await import('../bench/window.ts')
await import('../bench/page.ts')
await import('../bench/chat-store.ts')
await import('../bench/studio-call.ts')
await import('../bench/agent-run.ts')
await import('../bench/tools.ts')
process.exit()
