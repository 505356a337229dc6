/*
 * Supplies fixed sample data for the demo: store assets, skills, Blender install states and a
 * usage summary. Texts are scanned for asset ids, and the ids found in the table become full
 * cards. The usage summary is mostly constant, but its daily list is counted back from the current
 * date, so it ends today whenever it is built.
 */
import type { AssetCard } from '../../shared/assets.ts'
import type { BlenderInstallState } from '../../shared/blender.ts'
import type { SkillsCatalog } from '../../shared/skills.ts'
import type { UsageSummary } from '../../shared/usage.ts'
import gunPack from './pictures/gun-pack.webp'
import laser from './pictures/laser.webp'
import pistol from './pictures/pistol.webp'
import purpleLaser from './pictures/purple-laser.webp'
import rifle from './pictures/rifle.webp'
import tommyGun from './pictures/tommy-gun.webp'

/** The assets of the Creator Store that demo mode knows. */
const REAL_ASSETS = new Map<number, { name: string; creator: string; type?: string; picture?: string }>([
  [138533090376585, { name: 'Explosion Blast Impact Boom', creator: 'SoundForge', type: 'Audio' }],
  [8640678553, { name: 'Working Pistol |Gun WORKING [Fixed Server]', creator: 'BlockArmory', picture: pistol }],
  [6880366374, { name: 'Fast Hyper laser Gun', creator: 'NovaParts', picture: laser }],
  [17816099816, { name: 'Gun pack', creator: 'TinyToolworks', picture: gunPack }],
  [10648330247, { name: 'tommy gun', creator: 'oldtown_props', picture: tommyGun }],
  [6440099384, { name: 'Famas Gun (Spawner)', creator: 'RangeKit', picture: rifle }],
  [1686099035, { name: 'Purple Laser Gun', creator: 'glowstick99', picture: purpleLaser }],
])

/** The card of one of the known assets. */
export function realCard(assetId: number, extra: { note?: string; recommended?: boolean } = {}): AssetCard {
  // An id outside the table does not throw: it gives a card with an empty name and creator, the
  // type "Model" and no picture. Callers that want real cards must check the id first, as assetsIn
  // does.
  const { name = '', creator = '', type = 'Model', picture } = REAL_ASSETS.get(assetId) ?? {}
  return {
    assetId,
    name,
    creator,
    verified: assetId === 6880366374,
    priceText: 'Free',
    ...(picture && { thumbnailUrl: picture }),
    assetType: type,
    ...(extra.note && { note: extra.note }),
    hasScripts: true,
    recommended: extra.recommended === true,
    browserUrl: `https://create.roblox.com/store/asset/${assetId}`,
  }
}

/** The known assets that a text names: first those in backticks, then those called "asset". */
export function assetsIn(text: string): AssetCard[] {
  // The second pattern takes forms such as "asset 123456", "Asset ID: 123456" and "asset#123456"
  // in either case. Its closing lookahead refuses a number that runs into a letter, and also stops
  // the match from settling for the first digits of a longer number.
  const patterns = [/`(\d{7,19})`/g, /\basset *(?:id)? *[:#]? *`?(\d{6,19})(?!\w)/gi]
  // All matches of the first pattern come before those of the second, so the order is not that of
  // the text.
  const ids = patterns.flatMap((pattern) => Array.from(text.matchAll(pattern), ([, id]) => Number(id)))
  // The Set keeps the first place of a repeated id, and the filter drops numbers that the table
  // does not know.
  return [...new Set(ids)].filter((id) => REAL_ASSETS.has(id)).map((id) => realCard(id))
}

export const SKILLS: SkillsCatalog = {
  skills: [
    {
      id: 'ui-rounded',
      skillName: 'ui-theme-rounded',
      title: 'Rounded',
      subtitle: 'Soft panels, pill buttons — tycoons, pet games, clickers',
    },
    {
      id: 'ui-studded',
      skillName: 'ui-theme-studs',
      title: 'Studded',
      subtitle: 'Classic Roblox brick and stud look',
    },
  ],
  capabilities: [
    { title: 'Edit scripts', blurb: 'Read and change Luau in your open place.' },
    { title: 'Build UI', blurb: 'Programmatic screens and HUDs. Default is clean unthemed Roblox UI.' },
  ],
}

/**
 * Shared by the states below, so that version and size agree between them. The size is also the
 * total of the download.
 */
const BLENDER = { version: '5.2.1', bytes: 346_264_899 }

/**
 * The numbers of the running download fit together: 346,264,899 less 120,000,000 bytes at
 * 14,000,000 a second leaves about 16 seconds. The cancelled state keeps the same 120,000,000
 * bytes as a partial download, while the removed one has none.
 */
export const BLENDER_STATES: Record<'ready' | 'downloading' | 'cancelled' | 'removed', BlenderInstallState> = {
  ready: { state: 'ready', version: BLENDER.version, path: '/mock/blender' },
  downloading: {
    state: 'downloading',
    received: 120_000_000,
    total: BLENDER.bytes,
    version: BLENDER.version,
    bytesPerSec: 14_000_000,
    etaSec: 16,
    resumed: false,
    attempt: 1,
    retrying: false,
  },
  cancelled: { state: 'not-installed', ...BLENDER, partialBytes: 120_000_000 },
  removed: { state: 'not-installed', ...BLENDER },
}

/** The local day, such as "2026-09-01". */
function dayBefore(days: number): string {
  // Uses the local getters throughout, because toISOString would give the UTC day, which can
  // differ from the user's.
  const date = new Date()
  // setDate accepts zero and negative days and rolls back into earlier months: one day before 1
  // March 2026 is setDate(0), which is 28 February.
  date.setDate(date.getDate() - days)
  // Months count from zero, hence the added 1. Padding gives "03" for March and leaves the four
  // digits of the year as they are.
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map((n) => String(n).padStart(2, '0')).join('-')
}

/**
 * The totals agree where they overlap: the model counts 28, 9 and 5 add up to the 42 runs, and the
 * 86 calls of edit_script equal scriptEdits.
 */
export function usageSummary(): UsageSummary {
  const [everyday, strong, lite] = ['z-ai/glm-5.3-flash', 'anthropic/claude-opus-5.5', 'stealth/cat-jam'] as const
  return {
    linesAdded: 1240,
    linesRemoved: 310,
    linesRead: 0,
    scriptEdits: 86,
    runs: 42,
    chats: 9,
    messages: 120,
    playtests: 7,
    activeMs: 5_400_000,
    tools: [
      { name: 'edit_script', count: 86 },
      { name: 'execute_luau', count: 31 },
    ],
    models: [
      { id: everyday, count: 28 },
      { id: strong, count: 9 },
      { id: lite, count: 5 },
    ],
    since: '2026-09-01',
    daily: Array.from({ length: 30 }, (_, i) => {
      // Runs through 0 to 5 again and again, so the chart varies but is the same on each load.
      // Every sixth day has no runs.
      const runs = (i * 7) % 6
      // Rounding one share up and the other down keeps their sum equal to the runs: 3 runs split
      // into 2 and 1, 5 into 3 and 2. A day without runs gets an empty record.
      const models = runs > 0 ? { [everyday]: Math.ceil(runs * 0.6), [strong]: Math.floor(runs * 0.4) } : {}
      // The oldest day comes first: index 0 is 29 days ago and index 29 is today.
      return { day: dayBefore(29 - i), runs, linesAdded: 0, models: models as Record<string, number> }
    }),
  }
}
