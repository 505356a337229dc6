import type { MemoryListing } from '../../shared/memory.ts'

const DAY_MS = 86_400_000
const LOADED_AT = Date.now()

const CLICK_TOPIC = {
  name: 'playtest-click-coordinates',
  type: 'gotcha',
  description: 'Mouse clicks of play_input take viewport pixels.',
  body: 'Positions are pixels of the viewport, counted from its top left. Read the button’s AbsolutePosition first.',
} as const

export const SAMPLE_MEMORY: MemoryListing = {
  place: [
    {
      name: 'handoff',
      type: 'handoff',
      description: 'Where the card shop stands.',
      body: 'Goal: a shop where players open card packs and trade doubles.\n\nDone: pack opening with rarity odds, the binder, saving.\n\nNext: the trading table, then a daily free pack.',
      updatedAt: 0,
    },
    {
      name: 'prefers-blocky-style',
      type: 'preference',
      description: 'Props are chunky, bright and low-poly.',
      body: 'Build from plain parts in strong colours. No realistic meshes, no thin details.',
      updatedAt: 0,
    },
  ],
  global: [{ ...CLICK_TOPIC, updatedAt: 0 }],
}

/** The topic that the "launch6" film reads. */
export const MOOD_TOPIC = {
  name: 'dark-epic-mood',
  type: 'preference',
  description: 'Arenas are lit dark and dramatic.',
  body: 'Prefers dark, foggy lighting with warm accents: dusk, low fog, fire against a cold sky.',
} as const

/** The topic that the "launch6" film writes. */
export const BOSS_FIGHT_TOPIC = {
  name: 'boss-fight-design',
  type: 'project',
  description: 'How the Magma Titan fight is built and tuned',
  body: [
    'The Magma Titan has 1000 HP. Phase 2 starts at 65 % health, phase 3 at 30 %.',
    'It throws one fireball every 3 s, then three every 2 s, then five every 1.2 s with a ground slam.',
    'Fireballs are cloned from ReplicatedStorage.Fireball. A raised shield (the ShieldUp attribute) blocks them.',
    'The health bar is StarterGui.BossHud. It follows the Humanoid of the boss.',
  ].join('\n\n'),
} as const

export const FILM6_MEMORY: MemoryListing = {
  place: [
    { ...BOSS_FIGHT_TOPIC, updatedAt: LOADED_AT - 4000 },
    {
      name: 'handoff',
      type: 'handoff',
      description: 'Where the volcano-island arena stands.',
      body: 'Done: island, lava, spawn, the boss with its three phases.\n\nNext: a reward chest and a leaderboard of the fastest wins.',
      updatedAt: LOADED_AT - 4000,
    },
  ],
  global: [
    { ...MOOD_TOPIC, updatedAt: LOADED_AT - DAY_MS },
    { ...CLICK_TOPIC, updatedAt: LOADED_AT - 2 * DAY_MS },
  ],
}
