/*
 * Renders the settings, feedback and memory dialogs above the workspace. Settings and feedback
 * open when a view sends a request, and local state holds the latest one; memory is driven by a
 * store in the workspace. A dialog is mounted from its first request on and is closed through
 * `open`, not by removing it.
 */
import { useEffect, useState } from 'react'
import { UNCONNECTED_ID } from '../../../shared/chats.ts'
import { useAuthState } from '../../base/account.ts'
import type { AppearanceChoice } from '../../base/appearance.ts'
import { type FeedbackRequest, onOpenFeedback } from '../../base/feedback-event.ts'
import { lazyView } from '../../base/lazy-view.tsx'
import { onOpenSettings, type SettingsRequest } from '../../base/settings-events.ts'
import { useStore } from '../../base/store.ts'
import type { Setup } from './use-setup.ts'
import type { Workspace } from './workspace.ts'

const SettingsOverlay = lazyView(async () => (await import('../../settings/settings-overlay.tsx')).SettingsOverlay)
const FeedbackDialog = lazyView(async () => (await import('../../account/feedback-dialog.tsx')).FeedbackDialog)
const MemoryDialog = lazyView(async () => (await import('../../settings/memory/memory-dialog.tsx')).MemoryDialog)

/** A dialog that any view may ask for. It keeps its last request while it fades out. */
function useRequestedDialog<Request>(subscribe: (listener: (request: Request) => void) => () => void, first?: Request) {
  // A first request opens the dialog at mount. Later values of `first` are ignored, because React
  // reads the initial state once. `count` rises with each request, 1 and then 2, and serves as a
  // key that gives each feedback request a fresh form.
  const [state, setState] = useState({ request: first, open: first !== undefined, count: 0 })
  // `subscribe` must be the same function in every render, or the listener would be removed and
  // added again each time.
  useEffect(
    () => subscribe((request) => setState(({ count }) => ({ request, open: true, count: count + 1 }))),
    [subscribe],
  )
  return { ...state, close: () => setState((current) => ({ ...current, open: false })) }
}

/**
 * Only the presence of the name counts, so `?settings` and `?settings=1` both open the dialog. The
 * empty object is a request without details.
 */
const settingsInAddress = (): SettingsRequest | undefined =>
  new URLSearchParams(location.search).has('settings') ? {} : undefined

interface WindowDialogsProps {
  workspace: Workspace
  setup: Setup
  appearance: AppearanceChoice
}

/** The dialogs that belong to the whole window. Each loads its code when it is first opened. */
export function WindowDialogs({ workspace, setup, appearance }: WindowDialogsProps) {
  const settings = useRequestedDialog(onOpenSettings, settingsInAddress())
  const feedback = useRequestedDialog<FeedbackRequest>(onOpenFeedback)

  const isSignedIn = useAuthState()?.status === 'signed-in'
  const [wasSignedIn, setWasSignedIn] = useState(isSignedIn)
  // Set during the render, so React starts over before anything is painted. Leaving the signed-in
  // state closes the settings; entering it only updates the remembered value. An auth state that
  // is still undefined counts as not signed in.
  if (isSignedIn !== wasSignedIn) {
    setWasSignedIn(isSignedIn)
    if (wasSignedIn) settings.close()
  }

  return (
    <>
      {settings.request && (
        <SettingsOverlay
          open={settings.open && !setup.isCovering}
          // Escape and clicks belong to the feedback dialog while it lies above the settings.
          onOpenChange={() => feedback.open || settings.close()}
          request={settings.request}
          appearance={appearance}
          onShowGettingStarted={() => {
            settings.close()
            workspace.newChat()
            setup.replay()
          }}
          onStartChatOnboarding={() => {
            settings.close()
            setup.startConversation()
          }}
        />
      )}
      {feedback.request && (
        <FeedbackDialog
          key={feedback.count}
          open={feedback.open}
          onOpenChange={feedback.close}
          request={feedback.request}
        />
      )}
      <ProjectMemory workspace={workspace} />
    </>
  )
}

/** Without a project of its own it shows the notes of the active project, or else those of the connected place. */
function ProjectMemory({ workspace }: Pick<WindowDialogsProps, 'workspace'>) {
  const { activeId, activeName, placeKey, placeName } = useStore(workspace.projects.store, (state) => state)
  const memory = useStore(workspace.memoryDialog, (state) => state)
  if (!memory) return null
  // Id and name are taken from the same source, so the notes of one project never appear under the
  // name of another.
  const current = activeId === UNCONNECTED_ID ? { id: placeKey, name: placeName } : { id: activeId, name: activeName }
  const { id, name } = memory.project ?? current
  return (
    <MemoryDialog
      open={memory.open}
      onOpenChange={(open) => workspace.memoryDialog.set({ ...memory, open })}
      projectId={id}
      projectName={name}
    />
  )
}
