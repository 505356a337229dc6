/*
 * Chooses what the Account tab shows and handles account management and signing out. A chain of
 * early returns rules out a missing bridge, local mode, unknown state, a signed-out user and an
 * unreachable account, in that order, before the account itself is drawn. Identity comes from the
 * auth state, while the account snapshot adds the badge, messages and the request to sign in
 * again. Actions go through the stack bridge, and their failures end as a notice or a console
 * warning instead of an unhandled rejection.
 */
import { useState } from 'react'
import type { AccountSnapshot, AuthState } from '../../shared/stack.ts'
import { useAuthState } from '../base/account.ts'
import { ProfileAvatar } from '../base/brand.tsx'
import { stackBridge, stackFn, tesselyn } from '../base/bridges.ts'
import { IconAccount, IconOpenOutside, IconRefresh } from '../base/icons.tsx'
import { useOnlineStatus } from '../base/online-status.ts'
import type { BuildInfo } from '../base/stack-info.ts'
import { Badge } from '../controls/badge.tsx'
import { Button, IconButton } from '../controls/button.tsx'
import { AlertDialog } from '../controls/dialog.tsx'
import { EmptyState } from '../controls/empty-state.tsx'
import { Note } from '../controls/note.tsx'
import { SettingsBlock, SettingsSection } from '../controls/rows.tsx'
import { Skeleton, SkeletonStack } from '../controls/skeleton.tsx'
import styles from './account-panel.module.css'
import { identityLines } from './identity-lines.ts'
import { SignInCard, SignInRequired } from './sign-in-card.tsx'
import { useAccountPage } from './use-account-page.ts'

/** The Account tab of the settings. */
export function AccountPanel({ info }: { info?: BuildInfo }) {
  // The hooks stand before the first early return because React needs the same hooks in the same
  // order on every render. A guard moved above them would break that as soon as its condition
  // changed.
  const auth = useAuthState()
  const isOnline = useOnlineStatus()
  const { account, isRefreshing, refresh } = useAccountPage(auth)

  // Comes before the checks on mode and auth state: without a bridge there is nothing to wait for,
  // and the skeleton further down could stay forever.
  if (!stackBridge()) return <NoAccount title="Account is unavailable in this build." />
  if (info?.mode === 'local') {
    return (
      <NoAccount
        title="This build runs in local mode, so there is no account."
        detail="Model access uses the OpenRouter key under Advanced."
      />
    )
  }
  // Not knowing yet is kept apart from being signed out. Without this line a missing auth state
  // could not be read below, and a user who is signed in has to see a placeholder, not the sign-in
  // card, while the state loads.
  if (!info?.mode || !auth) return <AccountPageSkeleton />
  if (auth.status !== 'signed-in') {
    return (
      <SettingsSection>
        <SignInCard variant="panel" />
      </SettingsSection>
    )
  }
  // Without a connection this screen replaces the account even if a snapshot is at hand. With a
  // connection, a snapshot marked offline still goes on to AccountView as long as it holds "me". A
  // snapshot that has not arrived also goes on, since the auth state is enough to draw the
  // identity.
  if (!isOnline || (account?.offline && !account.me)) {
    return (
      <SettingsSection>
        <div className={styles.identity}>
          <p className={styles.names}>
            {isOnline ? "Can't reach Orvane right now." : 'No internet connection.'} Your account will show up once you
            are back online.
          </p>
          <Button busy={isRefreshing} onClick={refresh}>
            {isRefreshing ? 'Retrying...' : 'Retry'}
          </Button>
        </div>
      </SettingsSection>
    )
  }
  return <AccountView auth={auth} account={account} isRefreshing={isRefreshing} onRefresh={refresh} />
}

const NoAccount = (words: { title: string; detail?: string }) => (
  <SettingsSection>
    <EmptyState icon={<IconAccount size={20} />} {...words} />
  </SettingsSection>
)

/**
 * Only the round placeholder has a label; the other shapes sit under aria-hidden, so a screen
 * reader meets one loading item instead of five.
 */
const AccountPageSkeleton = () => (
  <SettingsSection>
    <div className={styles.identity} aria-busy>
      <Skeleton width="3rem" height="3rem" radius="50%" label="Loading account" />
      <div className={styles.names} aria-hidden>
        <SkeletonStack>
          <Skeleton width={140} height={14} />
          <Skeleton width={180} height={11} />
        </SkeletonStack>
      </div>
    </div>
    <div className={styles.actions} aria-hidden>
      <Skeleton width={118} height={28} radius={8} />
      <Skeleton width={72} height={28} radius={8} />
    </div>
  </SettingsSection>
)

interface AccountViewProps {
  auth: AuthState
  /**
   * Optional: name and details are taken from the auth state, so the view is complete without it
   * and lacks only the badge and the account's messages.
   */
  account?: AccountSnapshot
  isRefreshing: boolean
  onRefresh: () => void
}

export function AccountView({ auth: { user, ephemeral }, account, isRefreshing, onRefresh }: AccountViewProps) {
  const [manageNotice, setManageNotice] = useState<string>()
  const { name, details } = identityLines(user)
  // When the session is refused, the inline sign-in request takes the place of the message, so the
  // user doesn't get two notices about one problem.
  const message = account?.authRequired ? undefined : account?.message

  // Ends in a notice in three cases: the bridge doesn't offer the function, the call rejects, or
  // it answers without ok. A rejection is turned into undefined and so shares the last check with
  // a refusal. The fallback text uses || so that an empty message is replaced too.
  async function handleManageAccount() {
    const startAccountPortal = stackFn(stackBridge(), 'startAccountPortal')
    if (!startAccountPortal) return setManageNotice('Update Orvane to manage your account.')
    // Cleared before the call, so an earlier failure isn't still on screen while the new attempt
    // runs or after it succeeds.
    setManageNotice(undefined)
    const answer = await startAccountPortal().catch(() => undefined)
    if (!answer?.ok) setManageNotice(answer?.message || 'Could not open the account page.')
  }

  return (
    <SettingsSection>
      <div className={styles.identity}>
        <ProfileAvatar
          className={styles.avatar}
          avatarUrl={user?.avatar_url}
          displayName={user?.display_name}
          email={user?.email}
        />
        <div className={styles.names}>
          <p className={styles.name}>
            {name} {account?.me?.early_access && <Badge tone="accent">Early access member</Badge>}
          </p>
          {details.map((line) => (
            <Note key={line}>{line}</Note>
          ))}
        </div>
        <IconButton label="Refresh" busy={isRefreshing} onClick={onRefresh}>
          <IconRefresh size={14} />
        </IconButton>
      </div>
      {(manageNotice || ephemeral || message || account?.authRequired) && (
        <SettingsBlock>
          {manageNotice && <Note kind="error">{manageNotice}</Note>}
          {ephemeral && (
            <Note>
              This machine could not store your session securely, so it is kept in memory only. You will need to sign in
              again after a restart.
            </Note>
          )}
          {account?.authRequired && <SignInRequired inline />}
          {message && <Note>{message}</Note>}
        </SettingsBlock>
      )}
      <div className={styles.actions}>
        <Button icon={<IconOpenOutside size={14} />} onClick={handleManageAccount}>
          Manage account
        </Button>
        <SignOutButton />
      </div>
    </SettingsSection>
  )
}

function SignOutButton() {
  const [isConfirming, setIsConfirming] = useState(false)
  const [hasRuns, setHasRuns] = useState(false)
  // While this is true the dialog ignores requests to close and Cancel is disabled, so the
  // question stays up until the bridge has answered.
  const [isSigningOut, setIsSigningOut] = useState(false)

  // Opens the question before asking for the running chats, so the click takes effect at once. The
  // sentence about the current run joins the description when a list with at least one chat
  // arrives.
  async function confirm() {
    setIsConfirming(true)
    setHasRuns((await tesselyn().listRunningChats()).length > 0)
  }

  async function signOut() {
    setIsSigningOut(true)
    // The rejection is caught here so that both flags below are reset whatever happens; otherwise
    // the dialog would stay busy and could not be closed. If there is no bridge, the optional
    // chain skips the catch as well and the await ends at once.
    await stackBridge()
      ?.signOut()
      .catch((cause) => console.warn('[account] sign-out failed', cause))
    setIsSigningOut(false)
    setIsConfirming(false)
  }

  return (
    <>
      <Button kind="ghost" onClick={confirm}>
        Sign out
      </Button>
      <AlertDialog
        open={isConfirming}
        onOpenChange={(open) => isSigningOut || setIsConfirming(open)}
        title="Sign out?"
        description={`You will need to log in with Roblox again to keep using Orvane.${hasRuns ? ' Signing out now stops the current run.' : ''}`}
        actions={
          <>
            <Button disabled={isSigningOut} onClick={() => setIsConfirming(false)}>
              Cancel
            </Button>
            <Button kind="danger" busy={isSigningOut} onClick={signOut}>
              Sign out
            </Button>
          </>
        }
      />
    </>
  )
}
