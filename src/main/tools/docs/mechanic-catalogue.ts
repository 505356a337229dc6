/** What the search reads of a mechanic. The rest is in content/mechanics/<id>/. */
export interface MechanicEntry {
  id: string
  title: string
  summary: string
  /** Lower-case words and phrases; searched, never shown. */
  keywords: string[]
}

const list = (text: string) => text.split(', ')

/** In the order in which they are offered, which also breaks ties in the search. */
export const MECHANICS: readonly MechanicEntry[] = [
  {
    id: 'rebirth',
    title: 'Rebirth / prestige',
    summary: 'Use when players can reset their progress for a permanent multiplier, as in simulators and idle games.',
    keywords: list('prestige, reset, rebirth, ascend, multiplier, simulator, idle, tycoon, progression'),
  },
  {
    id: 'pet-egg-hatching',
    title: 'Pet egg hatching with rarity roll',
    summary: 'Use for gacha-style eggs where a player pays to hatch a random pet with weighted rarity.',
    keywords: list('pet, pets, egg, eggs, hatch, gacha, rarity, loot, drop, roll, random, legendary, simulator'),
  },
  {
    id: 'obby-checkpoints',
    title: 'Obby checkpoints with respawn',
    summary: 'Use for obstacle courses where touching a stage saves progress and death respawns the player there.',
    keywords: list('obby, obstacle, checkpoint, stage, respawn, spawn, kill, lava, parkour, progress, course'),
  },
  {
    id: 'round-system',
    title: 'Round-based lobby with intermission',
    summary:
      'Use for games that cycle through waiting, intermission, a timed round and results (arenas, minigames, survival).',
    keywords: list(
      'round, rounds, lobby, intermission, match, minigame, arena, state machine, timer, countdown, winner, elimination, last man standing',
    ),
  },
  {
    id: 'developer-product-gamepass',
    title: 'Developer product and gamepass purchases',
    summary:
      'Use when selling consumable developer products or permanent gamepasses for Robux and granting the item safely.',
    keywords: list(
      'purchase, buy, shop, store, robux, developer product, gamepass, game pass, receipt, processreceipt, monetization, vip, premium',
    ),
  },
  {
    id: 'player-data-datastore',
    title: 'Player data save and load with DataStore',
    summary: 'Use when player progress (currency, inventory, settings) must persist between sessions and servers.',
    keywords: list(
      'save, load, data, datastore, persist, persistence, saving, profile, progress, bindtoclose, session lock, autosave, leaderstats',
    ),
  },
  {
    id: 'double-jump-dash',
    title: 'Double jump and dash with cooldown',
    summary: 'Use for extra movement abilities: an air jump and a horizontal dash limited by a cooldown.',
    keywords: list(
      'double jump, doublejump, dash, dodge, sprint, movement, air jump, cooldown, ability, platformer, roll, blink',
    ),
  },
  {
    id: 'projectile-weapon',
    title: 'Projectile weapon, server validated',
    summary:
      'Use for guns, blasters, bows or spells that fire a travelling projectile and deal damage to other players or NPCs.',
    keywords: list(
      'projectile, weapon, gun, shoot, shooting, blaster, bullet, arrow, bow, fireball, spell, tool, damage, raycast, fps',
    ),
  },
  {
    id: 'npc-wave-spawner',
    title: 'NPC wave spawner with pathfinding',
    summary:
      'Use for tower defence, zombie survival or horde modes where enemies spawn in escalating waves and chase players.',
    keywords: list(
      'npc, enemy, enemies, zombie, wave, waves, spawner, spawn, pathfinding, ai, chase, horde, survival, mob, monster',
    ),
  },
  {
    id: 'global-leaderboard',
    title: 'Global leaderboard with OrderedDataStore',
    summary: 'Use for a top-N board that ranks players across all servers, such as most coins, kills or fastest time.',
    keywords: list(
      'leaderboard, leaderboards, ranking, rank, top, scores, highscore, high score, global, ordereddatastore, ordered, wins, hall of fame',
    ),
  },
  {
    id: 'grapple-hook',
    title: 'Grappling hook (aim, fire, pull)',
    summary:
      'Use when the player presses a key to fire a hook at what they are aiming at and get pulled to that point (grapple, swing-to, zip-to-target).',
    keywords: list(
      'grapple, grappling hook, grappling, hook, rope, pull, zip, swing, tether, spider, web shooter, traversal, ability',
    ),
  },
  {
    id: 'drag-drop-inventory',
    title: 'Drag and drop inventory grid',
    summary:
      'Use for a slot grid inventory or hotbar where the player drags items between slots, with the server owning the item order.',
    keywords: list(
      'inventory, drag and drop, drag drop, drag, slots, grid, backpack, hotbar, items, swap, equip, storage, ui, gui',
    ),
  },
  {
    id: 'weather-cycle',
    title: 'Weather cycle (clear, rain, fog)',
    summary:
      'Use for a changing weather system: a timed cycle of Clear / Rain / Fog with smooth lighting transitions and client-side rain.',
    keywords: list(
      'weather, rain, fog, storm, clear, atmosphere, lighting, cycle, sky, mist, overcast, environment, particles',
    ),
  },
]
