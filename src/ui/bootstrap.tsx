import './shell/fonts.ts'
import './shell/tokens.css'
import { createRoot } from 'react-dom/client'
import { App } from './shell/app.tsx'
import { CrashScreen } from './shell/crash-screen.tsx'
import { installRendererErrorReporting } from './shell/error-reporting.ts'
import { installAutoHideScrollbars, installKeyboardNavModality } from './shell/input-modality.ts'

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

bootstrap()
