import './base/fonts.ts'
import './base/tokens.css'
import { createRoot } from 'react-dom/client'
import { installRendererErrorReporting } from './base/error-reporting.ts'
import { installAutoHideScrollbars, installKeyboardNavModality } from './base/input-modality.ts'
import { App } from './window/app.tsx'
import { CrashScreen } from './window/crash-screen.tsx'

installRendererErrorReporting()

const element = (id: string) => document.getElementById(id) as HTMLElement

async function bootstrap() {
  installAutoHideScrollbars()
  installKeyboardNavModality()

  // Only the demonstration page comes over plain http. In the desktop window a missing bridge is a
  // fault, which invented chats would hide.
  if (!window.tesselyn && location.protocol === 'http:') await import('./demo/mock-bridge.ts')

  createRoot(element('root')).render(
    window.tesselyn ? <App /> : <CrashScreen message="The window has lost its connection to the application." />,
  )
  requestAnimationFrame(() => {
    element('boot-splash').hidden = true
  })
}

void bootstrap()
