import { createBridges } from '../../bridge/bridge.ts'
import type { Tesselyn } from '../../bridge/tesselyn.ts'
import { writeReasoningEffort } from '../base/prefs.ts'
import { readDemoSettings } from './address.ts'
import { MISSING_MEMBERS } from './agent.ts'
import { createDemoApplication } from './application.ts'
import { loadBigChat } from './big-chat.ts'
import styles from './film.module.css'
import { seededChats } from './seeds.ts'

// Loading this module gives the page its bridges, as the desktop window does before the page starts.
const settings = readDemoSettings(new URLSearchParams(location.search))
const { scenario } = settings
const showsLiteModel = settings.SHOPBUG_UI || settings.FILM6

if (scenario === 'demo')
  document.documentElement.classList.add(showsLiteModel ? `${styles.liteFilm}` : 'demo-recording')
if (showsLiteModel) writeReasoningEffort('medium')
if (scenario === 'onboarding') localStorage.removeItem('tesselyn.hasOnboarded')
else localStorage.setItem('tesselyn.hasOnboarded', 'true')

const chats = scenario === 'bigchat' ? await loadBigChat() : seededChats(settings)
const { raw, updates } = createDemoApplication({ settings, chats })
const { tesselyn, stackBridge, lspBridge } = createBridges(raw, {
  arguments: ['--tesselyn-app-version=0.0.0-mock'],
  platform: navigator.platform.toLowerCase().includes('mac') ? 'darwin' : 'win32',
})

for (const member of MISSING_MEMBERS) delete (tesselyn as Partial<Tesselyn>)[member]

window.tesselyn = tesselyn
window.lspBridge = lspBridge
if (updates) {
  window.stackBridge = {
    ...stackBridge,
    onUpdateStatus(tell) {
      tell(updates)
      return stackBridge.onUpdateStatus(tell)
    },
  }
}
