/*
 * Connects the calls a page makes to the methods of the stack, and sends three kinds of stack
 * event back. Handlers that pick fields out of an argument check their types first, then pass on
 * what the stack answers. Calls and events share one variable, the page that called last: a call
 * sets it, and an event reads it at the moment of sending. Disposal ends the subscriptions first,
 * then forgets that page, and disposes the stack last.
 */
import type { ShellApp, Unsubscribe, WebPage } from '../../platform/shell.ts'
import { fieldsOf } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { type Channels, type Handlers, safeSend } from '../channels.ts'
import { disposeStack, type Stack } from './stack.ts'

const MAX_ERROR_MESSAGE_CHARS = 2000
const MAX_ERROR_STACK_CHARS = 20_000
const MAX_ERROR_NAME_CHARS = 200

/** Opens the stack to the page. What the page sends is cleaned here; the stack's news goes to the page that asked last. */
export function registerStackBridge({ channels, app, stack }: { channels: Channels; app: ShellApp; stack: Stack }) {
  // Undefined until a page makes its first call. A newer page takes over the events by calling
  // once, with no new subscription.
  let lastSender: WebPage | undefined
  const subscriptions: Unsubscribe[] = [
    stack.onAuthChanged((state) => safeSend(lastSender, 'stack:authChanged', state)),
    stack.onUpdateStatus((statuses) => safeSend(lastSender, 'stack:updateStatus', statuses)),
    stack.onOpsNotice((notice) => safeSend(lastSender, 'stack:opsNotice', notice)),
  ]

  const handlers: Handlers<'stack' | 'updates'> = {
    'stack:getInfo': () => stack.info(),
    async 'stack:getAuthState'() {
      // A page that asks early waits here, or it would read the session's state from before the
      // boot has finished.
      await stack.booted
      return stack.session.getState()
    },
    'stack:signIn': () => stack.signIn(),
    'stack:cancelSignIn': () => stack.cancelSignIn(),
    'stack:signOut': () => stack.signOut(),
    'stack:startAccountPortal': (ask) =>
      stack.startAccountPortal(ask?.mode === 'roblox' ? { mode: 'roblox' } : undefined),
    'stack:submitFeedback': (ask) => {
      const { rating, message, transcript, model } = fieldsOf(ask)
      // Any other rating counts as none. An empty text stays empty, because ?? replaces only
      // undefined.
      return stack.submitFeedback({
        rating: rating === 'up' || rating === 'down' ? rating : null,
        message: textIn(message),
        transcript: textIn(transcript) ?? null,
        model: textIn(model) ?? null,
      })
    },
    'stack:syncIdentity': () => stack.syncIdentity(),
    'stack:getAccount': (ask) => {
      const { refresh, force } = fieldsOf(ask)
      // Only a real boolean in refresh selects a mode. With { force: true } alone the stack gets
      // undefined, so force has no effect without refresh.
      if (refresh === false) return stack.getAccount({ refresh })
      return stack.getAccount(refresh === true ? { refresh, force: force === true } : undefined)
    },
    'stack:getConsent': () => stack.consent.get(),
    'stack:setConsent': (ask) => {
      const { operationalTelemetry, shareTranscripts } = fieldsOf(ask)
      // Each choice is stored on its own, so a page can change one and leave the other as it is.
      if (typeof operationalTelemetry === 'boolean') stack.consent.setOperationalTelemetry(operationalTelemetry)
      if (typeof shareTranscripts === 'boolean') stack.consent.setShareTranscripts(shareTranscripts)
      return stack.consent.get()
    },
    'stack:getUpdateStatus': () => stack.updateStatuses(),
    'stack:reportRendererError': (ask) => {
      const { message, stack: trace, name } = fieldsOf(ask)
      if (typeof message !== 'string' || message === '') return
      stack.telemetry.captureRendererError({
        message: cutHead(message, MAX_ERROR_MESSAGE_CHARS),
        ...(typeof trace === 'string' && { stack: cutHead(trace, MAX_ERROR_STACK_CHARS) }),
        ...(typeof name === 'string' && { name: cutHead(name, MAX_ERROR_NAME_CHARS) }),
      })
    },
    'stack:reportOnboarding': (report) => stack.reportOnboarding(report),
    // A new page is only ever loaded when the user asks for it, so work under way holds nothing back.
    'stack:setBusy': () => {},
    'stack:applyRendererUpdate': () => stack.applyRendererUpdate(),
    'stack:openExternalUrl': (url) => stack.openExternalUrl(textIn(url) ?? ''),
    'stack:restartToUpdate': async () => {
      const answer = await stack.restartToUpdate()
      // The reply to the page is sent first.
      if (answer.ok) setImmediate(() => app.quit())
      return answer
    },
    'stack:checkForUpdates': () => stack.checkForUpdates(),
    'stack:getChangelog': (ask) => stack.getChangelog({ force: fieldsOf(ask).force === true }),
    'stack:getOpsNotice': () => stack.getOpsNotice(),
    'updates:rendererMounted': () => stack.markRendererMounted(),
  }
  channels.answer(handlers, (page) => {
    lastSender = page
  })

  return {
    async disposeStackBridge(): Promise<void> {
      // splice empties the list, so a second disposal unsubscribes nothing twice. The try stands
      // inside the loop so that one failure does not keep the others subscribed.
      for (const unsubscribe of subscriptions.splice(0)) {
        try {
          unsubscribe()
        } catch (error) {
          console.error('[stack] bridge unsubscribe threw:', error)
        }
      }
      lastSender = undefined
      await disposeStack()
    },
  }
}

/**
 * Gives undefined for anything but a string, which lets each handler choose its own fallback.
 */
const textIn = (value: unknown) => (typeof value === 'string' ? value : undefined)
