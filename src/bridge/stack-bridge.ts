/*
 * Maps the page's methods for sign-in, account, updates and the like onto channels of the main
 * process. Requests go through `call` and hand back what it returns; the methods that begin with
 * "on" register a callback through `on` and return its result, with which the page ends the
 * subscription. No state is kept here.
 */
import type { Ask, Pushes } from '../shared/channels.ts'
import type { ConsentState, FeedbackSubmission, OnboardingReport, RendererErrorPayload } from '../shared/stack.ts'
import type { Wire } from './wire.ts'

/** Sign-in, account, consent, feedback, updates, release notes and notices, as the page sees them. */
export const createStackBridge = ({ call, on }: Wire) => ({
  getInfo: () => call('stack:getInfo'),
  getAuthState: () => call('stack:getAuthState'),
  signIn: () => call('stack:signIn'),
  cancelSignIn: () => call('stack:cancelSignIn'),
  signOut: () => call('stack:signOut'),
  onAuthChanged: (tell: (news: Pushes['stack:authChanged']) => void) => on('stack:authChanged', tell),
  // When `opts` is left out, undefined is passed on in its place; the same holds for the account
  // and the changelog.
  startAccountPortal: (opts?: Ask<'stack:startAccountPortal'>) => call('stack:startAccountPortal', opts),
  syncIdentity: () => call('stack:syncIdentity'),
  submitFeedback: (input: FeedbackSubmission) => call('stack:submitFeedback', input),
  getAccount: (opts?: Ask<'stack:getAccount'>) => call('stack:getAccount', opts),
  getConsent: () => call('stack:getConsent'),
  setConsent: (patch: Partial<ConsentState>) => call('stack:setConsent', patch),
  getUpdateStatus: () => call('stack:getUpdateStatus'),
  onUpdateStatus: (tell: (news: Pushes['stack:updateStatus']) => void) => on('stack:updateStatus', tell),
  // Here the method and its channel have different names, so search for the channel to find the
  // handler.
  reportError: (error: RendererErrorPayload) => call('stack:reportRendererError', error),
  reportOnboarding: (report: OnboardingReport) => call('stack:reportOnboarding', report),
  // Packed into a record, unlike the address in `openExternalUrl`, which travels as a bare string.
  setBusy: (busy: boolean) => call('stack:setBusy', { busy }),
  applyRendererUpdate: () => call('stack:applyRendererUpdate'),
  openExternalUrl: (url: string) => call('stack:openExternalUrl', url),
  restartToUpdate: () => call('stack:restartToUpdate'),
  checkForUpdates: () => call('stack:checkForUpdates'),
  getChangelog: (opts?: Ask<'stack:getChangelog'>) => call('stack:getChangelog', opts),
  getOpsNotice: () => call('stack:getOpsNotice'),
  onOpsNotice: (tell: (news: Pushes['stack:opsNotice']) => void) => on('stack:opsNotice', tell),
  // The one channel in this bridge with the prefix "updates:" instead of "stack:".
  rendererMounted: () => call('updates:rendererMounted'),
})

export type StackBridge = ReturnType<typeof createStackBridge>
