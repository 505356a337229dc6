/*
 * Renders the chat panel in a real browser page on top of a test bridge, and gives back the few
 * handles a test needs. A message typed through `say` goes the whole way from the text field to
 * the `agent:run` request, and the run it starts is then played by the test.
 */
import { expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { BUILTIN_PICKER_MODELS, DEFAULT_PICKER_MODEL } from '../../shared/models.ts'
import { DEFAULT_KEYBINDINGS } from '../base/keybindings.ts'
import { ChatPanel } from '../chat/chat-panel.tsx'
import type { ChatPanelProps } from '../chat/chat-panel-props.ts'
import { TooltipProvider } from '../controls/tooltip.tsx'
import type { createTestBridge } from './bridge-fixture.ts'

const nothing = () => {}

const DEFAULTS: ChatPanelProps = {
  chatId: null,
  panelId: 'panel-1',
  panelActive: true,
  isLeaving: false,
  projectId: 'place:1',
  projectName: 'Corner Shop',
  firstRun: false,
  placeKey: 'place:1',
  placeName: 'Corner Shop',
  theme: 'light',
  connStatus: 'connected',
  availableModels: [...BUILTIN_PICKER_MODELS],
  defaultModel: DEFAULT_PICKER_MODEL,
  studioPlayActive: false,
  keybindings: { ...DEFAULT_KEYBINDINGS },
  rail: null,
  onChatCreated: nothing,
  onChatUpdated: nothing,
  onStatusChange: nothing,
  onBackgroundSend: nothing,
  onOpenPlanRail: nothing,
  onOpenDelegate: nothing,
  onPlansChange: nothing,
}

/** A chat as it stands in the window, in front of this application. */
export async function openChatPage(app: ReturnType<typeof createTestBridge>, props: Partial<ChatPanelProps> = {}) {
  window.tesselyn = app.tesselyn
  // Later props win over earlier ones. Each change is laid over the props of the opening, not over
  // the previous change, so repeat what should last.
  const view = (changes: Partial<ChatPanelProps> = {}) => (
    <TooltipProvider>
      <main style={{ height: '100vh' }}>
        <ChatPanel {...DEFAULTS} {...props} {...changes} />
      </main>
    </TooltipProvider>
  )
  const screen = await render(view())
  const field = page.getByRole('textbox', { name: 'Message' })
  return {
    field,
    /** Sends a message, and gives the run that it becomes. */
    async say(text: string) {
      await field.fill(text)
      await userEvent.keyboard('{Enter}')
      // The request may come after the key press, and until then `run()` would throw or give the
      // run before. A text equal to the last one matches at once.
      await expect.poll(() => app.asked('agent:run').at(-1)?.task).toBe(text)
      return app.run()
    },
    button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
    /** The window tells the chat something new. */
    change: (changes: Partial<ChatPanelProps>) => screen.rerender(view(changes)),
  }
}
