import '../base/fonts.ts'
import '../base/tokens.css'
import { onTestFinished } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { App } from '../window/app.tsx'
import { createTestBridge } from './bridge-fixture.ts'

/** A signed-in user's application with empty preferences. Change its answers, then `show` the whole window. */
export function createWindow(options: Parameters<typeof createTestBridge>[0] = {}) {
  localStorage.clear()
  document.documentElement.style.height = '100%'
  const app = createTestBridge({ address: 'stack=account', ...options })
  Object.assign(window, { tesselyn: app.tesselyn, stackBridge: app.stackBridge })
  const container = Object.assign(document.createElement('div'), { id: 'root' })
  return {
    ...app,
    async show() {
      const { unmount } = await render(<App />, { container: document.body.appendChild(container) })
      onTestFinished(() => unmount())
    },
  }
}

export const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

export const fail = (): never => {
  throw new Error('refused')
}
