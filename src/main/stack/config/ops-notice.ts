/*
 * Turns untyped configuration flags into a notice with every field filled in, and tells a listener
 * when that notice changes. Reading keeps no state: bad values become null, false or an empty
 * list. Following keeps the last notice and reads again at each configuration change.
 */
import type { Unsubscribe } from '../../../platform/shell.ts'
import { isRecord } from '../../../shared/outside-data.ts'
import type { OpsBanner, OpsNotice } from '../../../shared/stack.ts'
import { cutHead } from '../../../shared/text.ts'
import { httpsUrlOf } from '../open-external.ts'
import type { ConfigStore } from './config-store.ts'

/** What the service's operators tell every user: a banner, a pause, models that are switched off. */
export const readOpsNotice = (flags: Record<string, unknown>): OpsNotice => ({
  banner: parseBanner(flags['orvane.banner']),
  maintenance: flags['orvane.maintenance'] === true,
  disabledModels: parseModelIds(flags['orvane.disabled_models']),
})

/** Reports the notice whenever a new configuration changes it. */
export function followOpsNotice(config: ConfigStore, tell: (notice: OpsNotice) => void): Unsubscribe {
  // Read at once as the baseline, so the notice in force at this moment is not told; a caller that
  // needs it reads it separately.
  let last = readOpsNotice(config.getFlags())
  return config.onChanged(() => {
    const notice = readOpsNotice(config.getFlags())
    // Each reading builds new objects, so identity would always differ. The literals fix the order
    // of members, which makes equal notices equal as text.
    if (JSON.stringify(notice) === JSON.stringify(last)) return
    last = notice
    tell(notice)
  })
}

function parseModelIds(raw: unknown): string[] {
  if (typeof raw !== 'string') return []
  const ids = raw.split(',').map((id) => id.trim())
  // Blank pieces go before the cut, so they use up none of the 50 places.
  return ids.filter((id) => id.length >= 1 && id.length <= 120).slice(0, 50)
}

export function parseBanner(raw: unknown): OpsBanner | null {
  if (typeof raw !== 'string' || raw.length > 2000) return null
  let banner: unknown
  try {
    banner = JSON.parse(raw)
  } catch {
    return null
  }
  if (!isRecord(banner) || typeof banner.id !== 'string' || !isFilled(banner.text)) return null
  const { id, text, level, link_url, link_label } = banner
  const link = httpsUrlOf(link_url)?.href ?? null
  return {
    id: cutHead(id, 64),
    text: cutHead(text, 280),
    level: level === 'warning' || level === 'critical' ? level : 'info',
    link_url: link,
    link_label: link && isFilled(link_label) ? cutHead(link_label, 40) : null,
  }
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
