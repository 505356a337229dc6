import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { ChatRecord } from '../../shared/chats.ts'
import { BUILTIN_PICKER_MODELS, DEFAULT_PICKER_MODEL } from '../../shared/models.ts'
import { resolveTheme } from '../base/appearance.ts'
import type { GalleryArea } from '../gallery/area.ts'
import { Column } from '../gallery/layout.tsx'
import { useLook } from '../gallery/look.ts'
import { createTestBridge } from '../testing/bridge-fixture.ts'
import { Composer } from './composer/composer.tsx'
import { ThinkingControl } from './composer/thinking-control.tsx'
import type { ThinkingKey } from './composer/thinking-level.ts'
import { ComposerNotices } from './notices/composer-notices.tsx'
import type { ComposerNotice } from './notices/notice.ts'
import { type ChatController, createChatController } from './panel/controller.ts'
import { errorNotice } from './panel/problems.ts'

const nothing = () => {}

/** Each card has a chat of its own, with an application behind it that only keeps what it is told. */
function createPanel(title: string): ChatController {
  const chat: ChatRecord = {
    id: `gallery-${title}`,
    title,
    projectId: 'gallery',
    projectName: 'Gallery',
    createdAt: 0,
    updatedAt: 0,
    messages: [],
  }
  const panel = createChatController({
    bridge: createTestBridge({ chats: [chat] }).tesselyn,
    panelId: chat.id,
    chatId: chat.id,
    onChatCreated: nothing,
    onChatUpdated: nothing,
  })
  panel.update({
    // The caret stays where the reader of the gallery puts it.
    panelActive: false,
    connStatus: 'connected',
    availableModels: BUILTIN_PICKER_MODELS,
    defaultModel: DEFAULT_PICKER_MODEL,
  })
  return panel
}

interface WithPanelProps {
  title: string
  /** Brings the chat into the state to show. */
  prepare?: (panel: ChatController) => void
  children: (panel: ChatController) => ReactNode
}

function WithPanel({ title, prepare = nothing, children }: WithPanelProps) {
  const [panel] = useState(() => createPanel(title))
  const [isReady, setIsReady] = useState(false)
  useEffect(() => {
    const close = panel.open()
    const timer = setTimeout(() => {
      prepare(panel)
      setIsReady(true)
    }, 50)
    return () => {
      clearTimeout(timer)
      close()
    }
  }, [panel, prepare])
  return isReady && children(panel)
}

function ComposerCard(props: Omit<WithPanelProps, 'children'>) {
  const field = useRef<HTMLTextAreaElement>(null)
  const theme = resolveTheme(useLook().appearance)
  return (
    <WithPanel {...props}>
      {(panel) => (
        <Composer
          panel={panel}
          field={field}
          firstRun={false}
          theme={theme}
          onScrollPage={() => {}}
          onSend={panel.trySend}
        />
      )}
    </WithPanel>
  )
}

function write(panel: ChatController) {
  panel.setInput('Make the door open faster, and let it creak only once.')
  panel.addPlanMention({ id: 'plan-1', title: 'Doors that feel heavy' })
}
function work(panel: ChatController) {
  panel.setInput('Make the door open faster')
  panel.trySend()
  for (const text of ['And let it creak only once', 'Then look at the windows']) {
    panel.setInput(text)
    panel.trySend()
  }
}

function Thinking() {
  const [level, setLevel] = useState<ThinkingKey>('medium')
  return <ThinkingControl level={level} recommended="high" onChange={setLevel} />
}

const notices: ComposerNotice[] = [
  {
    kind: 'warning',
    title: 'Studio is in a different place',
    detail: 'This chat last ran in Old Mill. New messages and edits apply to Corner Shop.',
  },
  { kind: 'status', title: 'Studio is in Play', action: { label: 'Exit Play', onClick: nothing } },
  { ...errorNotice('API Error: 529 overloaded'), retryTask: 'Make the door open faster' },
  errorNotice('The hinge flew off'),
  {
    kind: 'nudge',
    id: 'blender',
    tone: 'quiet',
    title: 'Downloading 3D modeling',
    detail: '25% · 3 MB/s · about 60 s left',
    progress: 25,
    actions: [{ label: 'Cancel', onClick: nothing }],
    onDismiss: nothing,
  },
  {
    kind: 'nudge',
    id: 'context',
    tone: 'firm',
    title: 'This chat is very long',
    detail: 'It will compact on its own soon. A new chat keeps replies fast and uses less of your plan.',
    actions: [
      { label: 'Compact', onClick: nothing },
      { label: 'New chat', primary: true, onClick: nothing },
    ],
    onDismiss: nothing,
  },
]

export const area: GalleryArea = {
  title: 'Chat',
  cards: {
    Composer: <ComposerCard title="empty" />,
    'Composer, written': <ComposerCard title="written" prepare={write} />,
    'Composer, at work': <ComposerCard title="at work" prepare={work} />,
    Thinking: <Thinking />,
    Notices: (
      <WithPanel title="notices">
        {(panel) => (
          <Column>
            <ComposerNotices panel={panel} notices={notices} />
          </Column>
        )}
      </WithPanel>
    ),
  },
}
