/*
 * Turns the update states of the page and the application into at most one notice, and carries out
 * the actions behind it. updateNoticeOf is a chain of early returns, so its order is the priority.
 * The actions go through the stack bridge and return a text instead of throwing when the bridge is
 * absent or a call is rejected, because the caller shows that text as a hint.
 */
import type { UpdateStatuses } from '../../shared/stack.ts'
import { stackBridge, stackFn } from '../base/bridges.ts'

export type UpdateNoticeKind = 'renderer' | 'app-restart' | 'app-ready' | 'app-downloading' | 'app-download'

export interface UpdateNotice {
  kind: UpdateNoticeKind
  label: string
  /** At the end of the line: a version, the progress or what a click does. */
  details: (string | null)[]
  tooltip: string
}

const AVAILABLE = 'Update available'

const isMac = () => window.tesselyn?.platform === 'darwin'

/** A new page is ready sooner than a new application, so it comes first. */
export function updateNoticeOf({ renderer, app }: UpdateStatuses): UpdateNotice | undefined {
  // If the page and the application are both ready, only the reload is offered. The application's
  // notice can show once the renderer state is no longer ready.
  if (renderer.state === 'ready') {
    const label = renderer.bundleVersion === null ? 'Restore ready' : AVAILABLE
    return { kind: 'renderer', label, details: ['Reload'], tooltip: 'Reload to get the latest UI.' }
  }
  // Must come before the plain ready check below, which would also match and offer no restart.
  if (app.state === 'ready' && app.restartToUpdate) {
    const tooltip = 'Orvane quits, installs the update and reopens.'
    return { kind: 'app-restart', label: 'Restart to update', details: [app.version], tooltip }
  }
  if (app.state === 'ready') {
    return { kind: 'app-ready', label: AVAILABLE, details: [app.version], tooltip: 'Installs when you quit.' }
  }
  if (app.state === 'downloading') {
    // 41.6 reads as "42%" and 0 as "0%". Only null, an unknown progress, leaves the detail out.
    const progress = app.percent === null ? null : `${Math.round(app.percent)}%`
    return { kind: 'app-downloading', label: AVAILABLE, details: [progress], tooltip: 'Downloading the update.' }
  }
  if (app.state === 'available') {
    const tooltip = isMac()
      ? 'Download, replace the app, then run the Terminal command again.'
      : 'Download the new version and install it.'
    return { kind: 'app-download', label: AVAILABLE, details: [app.downloadUrl && 'Download', app.version], tooltip }
  }
  return undefined
}

// Each action returns the hint to show afterwards, if there is one.

export async function applyRendererUpdate(): Promise<string | undefined> {
  const bridge = stackBridge()
  if (!bridge) return 'Updates are unavailable in this build.'
  const answer = await bridge.applyRendererUpdate().catch(() => undefined)
  // A missing answer, a refusal without a reason and an empty reason all end in the general text.
  return answer?.applied ? undefined : answer?.reason || 'Could not apply the update right now.'
}

export async function restartToUpdate(): Promise<string | undefined> {
  const restart = stackFn(stackBridge(), 'restartToUpdate')
  if (!restart) return 'Restart Orvane to finish the update.'
  const answer = await restart().catch(() => undefined)
  return answer?.ok ? undefined : answer?.reason || 'Could not install the update right now.'
}

export async function openDownloadPage(url: string): Promise<string> {
  const answer = await stackBridge()
    ?.openExternalUrl(url)
    .catch(() => undefined)
  // Without a bridge the answer is undefined, which counts as a failure here. Unlike the other
  // actions, this one returns a text on success too, since the user still has to install by hand.
  if (!answer?.ok) return answer?.reason || 'Could not open the download page.'
  return isMac()
    ? 'Replace the app in Applications, then run the Terminal command on the download page again.'
    : 'Install the new version from the download page.'
}
