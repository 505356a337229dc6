import type { AssetCard } from '../../shared/assets.ts'
import type { BlenderInstallState } from '../../shared/blender.ts'
import type { MemoryEntry, MemoryListing } from '../../shared/memory.ts'
import type { SkillsCatalog } from '../../shared/skills.ts'
import type { UsageSummary } from '../../shared/usage.ts'
import gunPack from './pictures/gun-pack.webp'
import laser from './pictures/laser.webp'
import pistol from './pictures/pistol.webp'
import purpleLaser from './pictures/purple-laser.webp'
import rifle from './pictures/rifle.webp'
import tommyGun from './pictures/tommy-gun.webp'

const DAY_MS = 86_400_000

/** The assets of the Creator Store that the page alone knows. */
const ASSETS = new Map<number, { name: string; creator: string; type?: string; picture?: string }>([
  [138533090376585, { name: 'Explosion Blast Impact Boom', creator: 'SoundForge', type: 'Audio' }],
  [8640678553, { name: 'Working Pistol |Gun WORKING [Fixed Server]', creator: 'BlockArmory', picture: pistol }],
  [6880366374, { name: 'Fast Hyper laser Gun', creator: 'NovaParts', picture: laser }],
  [17816099816, { name: 'Gun pack', creator: 'TinyToolworks', picture: gunPack }],
  [10648330247, { name: 'tommy gun', creator: 'oldtown_props', picture: tommyGun }],
  [6440099384, { name: 'Famas Gun (Spawner)', creator: 'RangeKit', picture: rifle }],
  [1686099035, { name: 'Purple Laser Gun', creator: 'glowstick99', picture: purpleLaser }],
])

/** The card of one of the known assets. */
export function assetCard(assetId: number, extra: { note?: string; recommended?: boolean } = {}): AssetCard {
  const { name = '', creator = '', type = 'Model', picture } = ASSETS.get(assetId) ?? {}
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
  const patterns = [/`(\d{7,19})`/g, /\basset *(?:id)? *[:#]? *`?(\d{6,19})(?!\w)/gi]
  const ids = patterns.flatMap((pattern) => Array.from(text.matchAll(pattern), ([, id]) => Number(id)))
  return [...new Set(ids)].filter((id) => ASSETS.has(id)).map((id) => assetCard(id))
}

const CLICK_TOPIC = {
  name: 'playtest-click-coordinates',
  type: 'gotcha',
  description: 'Mouse clicks of play_input take viewport pixels.',
  body: 'Positions are pixels of the viewport, counted from its top left. Read the button’s AbsolutePosition first.',
} as const

/** What the agent remembers; the island's film has topics of its own. */
export function memoryOf(isIsland: boolean, loadedAt: number): MemoryListing {
  const at = (topic: Omit<MemoryEntry, 'updatedAt'>, updatedAt = 0): MemoryEntry => ({ ...topic, updatedAt })
  if (!isIsland) {
    return {
      place: [
        at({
          name: 'handoff',
          type: 'handoff',
          description: 'Where the card shop stands.',
          body: 'Goal: a shop where players open card packs and trade doubles.\n\nDone: pack opening with rarity odds, the binder, saving.\n\nNext: the trading table, then a daily free pack.',
        }),
        at({
          name: 'prefers-blocky-style',
          type: 'preference',
          description: 'Props are chunky, bright and low-poly.',
          body: 'Build from plain parts in strong colours. No realistic meshes, no thin details.',
        }),
      ],
      global: [at(CLICK_TOPIC)],
    }
  }
  return {
    place: [
      at(
        {
          name: 'boss-fight-design',
          type: 'project',
          description: 'How the arena’s boss is built and tuned.',
          body: 'The boss has 2,400 hit points and three phases: 3 fireballs every 4 s, 5 every 3 s, 8 every 2.5 s.\n\nFireballs are neon balls with a touch hitbox on the server; one takes 20 health.\n\nThe shield blocks them while the player holds Q, for 2 s at most.\n\nThe health bar at the top reads the attribute BossHealth.',
        },
        loadedAt - 4000,
      ),
      at(
        {
          name: 'handoff',
          type: 'handoff',
          description: 'Where the volcano-island arena stands.',
          body: 'Done: island, lava, spawn, the boss with its three phases.\n\nNext: a reward chest and a leaderboard of the fastest wins.',
        },
        loadedAt - 4000,
      ),
    ],
    global: [
      at(
        {
          name: 'dark-epic-mood',
          type: 'preference',
          description: 'Arenas are lit dark and dramatic.',
          body: 'Dusk, low fog, warm lights against a cold sky.',
        },
        loadedAt - DAY_MS,
      ),
      at(CLICK_TOPIC, loadedAt - 2 * DAY_MS),
    ],
  }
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

const BLENDER = { version: '5.2.1', bytes: 346_264_899 }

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
  const date = new Date()
  date.setDate(date.getDate() - days)
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map((n) => String(n).padStart(2, '0')).join('-')
}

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
      const runs = (i * 7) % 6
      const models = runs > 0 ? { [everyday]: Math.ceil(runs * 0.6), [strong]: Math.floor(runs * 0.4) } : {}
      return { day: dayBefore(29 - i), runs, linesAdded: 0, models: models as Record<string, number> }
    }),
  }
}
