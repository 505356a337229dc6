/*
 * Shows the account components in their various states, as cards of the gallery. Constants and
 * small builders supply complete sample data, and each card passes it on through props, changing
 * only the fields that make its state differ.
 */
import type { AppUpdateStatus, AuthState, ChangelogEntry } from '../../shared/stack.ts'
import type { GalleryArea } from '../gallery/area.ts'
import { Column, Page, Row } from '../gallery/layout.tsx'
import { Opener } from '../gallery/opener.tsx'
import { AccountView } from './account-panel.tsx'
import { FeedbackDialog } from './feedback-dialog.tsx'
import { OpsBannerStrip } from './ops-banner.tsx'
import { SidebarUpdate } from './sidebar-update.tsx'
import { SignInRequired } from './sign-in-card.tsx'
import { ReleaseNotes } from './whats-new-tab.tsx'

/**
 * The base for both account pages; the second one overrides ephemeral to bring up the note about a
 * session kept in memory.
 */
const AUTH: AuthState = {
  status: 'signed-in',
  user: {
    user_id: 'ada',
    roblox_user_id: '1',
    email: 'ada@example.com',
    display_name: 'Ada Byron',
    username: 'ada_builds',
    avatar_url: null,
  },
  ephemeral: false,
  error: null,
}

/**
 * Each state occurs once, as it also serves as the React key of its notice.
 */
const UPDATES: Partial<AppUpdateStatus>[] = [
  { state: 'available' },
  { state: 'downloading', percent: 40 },
  { state: 'ready', restartToUpdate: true },
]
const IDLE = { state: 'idle', error: null } as const
/**
 * The argument is spread last and so wins: { state: 'downloading', percent: 40 } replaces the idle
 * state and the null percent, while version and error keep their defaults. The page's own update
 * stays idle, because a ready one would take precedence over the application's.
 */
const statusesOf = (app: Partial<AppUpdateStatus>) => ({
  renderer: { ...IDLE, bundleVersion: null },
  app: { ...IDLE, version: '1.5.0', percent: null, downloadUrl: null, restartToUpdate: false, ...app },
})

/**
 * The title doubles as the id, so entries need different titles to be told apart.
 */
const entry = (published_at_ms: number, title: string, body: string): ChangelogEntry => ({
  ...{ id: title, target: 'app', version: '' },
  ...{ published_at_ms, title, body },
})
/**
 * The entries lie on either side of the cutoff used below. Months count from 0 in Date.UTC, so the
 * older one is from 5 March 2025 and the cutoff is 1 June 2025.
 */
const ENTRIES = [
  entry(Date.now(), 'Playtests you can watch', '- A short clip shows what was tried.\n- Undo covers every script.'),
  entry(Date.UTC(2025, 2, 5), 'Plans before big builds', 'Ask for something large and the agent plans it with you.'),
]

/**
 * No account snapshot is passed to the account pages, so they show what the auth state alone
 * provides.
 */
export const area: GalleryArea = {
  title: 'Account',
  cards: {
    'Account page': (
      <Page>
        <AccountView auth={AUTH} isRefreshing={false} onRefresh={() => {}} />
        <AccountView auth={{ ...AUTH, ephemeral: true }} isRefreshing onRefresh={() => {}} />
      </Page>
    ),
    Feedback: (
      <Row>
        <Opener label="Open the feedback dialog">
          {(close) => <FeedbackDialog open onOpenChange={close} request={{ rating: 'down', chatId: 'c1' }} />}
        </Opener>
      </Row>
    ),
    Banners: (
      <Row>
        {(['info', 'warning', 'critical'] as const).map((level) => (
          <OpsBannerStrip
            key={level}
            {...{ id: level, level, link_url: 'https://status.example', link_label: null }}
            text="Searches in the asset library are slow right now."
          />
        ))}
        <SignInRequired />
      </Row>
    ),
    'Update notices': (
      <Column>
        {UPDATES.map((app) => (
          <SidebarUpdate key={app.state} statuses={statusesOf(app)} />
        ))}
      </Column>
    ),
    'Release notes': (
      <Page>
        <ReleaseNotes changelog={{ entries: ENTRIES, fetchedAtMs: null, stale: true }} cutOff={Date.UTC(2025, 5)} />
      </Page>
    ),
  },
}
