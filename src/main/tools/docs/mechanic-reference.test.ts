import { expect, test } from 'vitest'
import { robloxApi } from '../../../../stand-ins/studio/roblox-api.ts'
import { scriptedStudio } from '../../studio/scripted-studio-fixture.ts'
import { connectTools } from '../tool-fixture.ts'
import { textResult } from '../tool-result.ts'
import { MECHANICS } from './mechanic-catalogue.ts'
import { getMechanic } from './mechanic-library.ts'
import { searchMechanics } from './mechanic-search.ts'

const tools = await connectTools(await scriptedStudio(() => 'ok'), { mode: 'ask' })

test.each([
  ['how do I make a game', ''],
  ['uses', ''],
  ['use', 'rebirth 1, pet-egg-hatching 1, obby-checkpoints 1, round-system 1, developer-product-gamepass 1'],
  ['pet egg hatching with rarity', 'pet-egg-hatching 28'],
  ['Double Jumping', 'double-jump-dash 17'],
  ['drag and drop', 'drag-drop-inventory 17, pet-egg-hatching 3'],
  ['drag-and-drop', 'drag-drop-inventory 13, pet-egg-hatching 3'],
  ['leaderboard leaderboard', 'global-leaderboard 12'],
  ['zombie waves', 'npc-wave-spawner 8'],
  ['spawn', 'npc-wave-spawner 4, obby-checkpoints 3'],
])('a search for "%s" finds: %s', (query, hits) => {
  expect(
    searchMechanics(query)
      .map(({ id, score }) => `${id} ${score}`)
      .join(', '),
  ).toBe(hits)
})

test('a description gives ids, and one that fits nothing is no error', async () => {
  expect(await tools.ask('mechanic_reference', { query: 'prestige' })).toBe(
    'rebirth: Rebirth / prestige - Use when players can reset their progress for a permanent multiplier, as in simulators and idle games.\n\nCall mechanic_reference again with the id of the best match to load it.',
  )
  expect(await tools.call('mechanic_reference', { query: ' ../fishing ' })).toEqual(
    textResult('No reference for "../fishing". Proceed with docs_search and your own design.'),
  )
})

test('an id in any letter case loads the whole reference', async () => {
  const text = await tools.ask('mechanic_reference', { query: ' Round-System\n' })
  expect(text.match(/^(#+ |```).*/gm)).toEqual([
    '# Round-based lobby with intermission',
    '## Approach',
    '## Setup',
    '## Key APIs',
    '## Pitfalls',
    '## Code',
    '### RoundManager (Script in ServerScriptService)',
    '```lua',
    '```',
    '### RoundStatus (LocalScript in StarterGui.RoundGui.Status)',
    '```lua',
    '```',
  ])
  expect(text).toMatch(/\n\n## Setup\n(- .+\n){5}\n## Key APIs\n(- .+\n){7}\n## Pitfalls\n(- .+\n){6}\n## Code\n### /)
  expect(text).toMatch(/\nend\)\n```$/)
})

test('every guide is whole, and the members and enum items that it names exist in Roblox', () => {
  const { classes, enums } = robloxApi()
  const hasMember = (className: string, member: string): boolean => {
    const [parent = '', , members = ''] = classes[className]?.split('|') ?? []
    return new RegExp(`(^|,)[-+~]?${member}\\b`).test(members) || (parent !== '' && hasMember(parent, member))
  }
  for (const { id } of MECHANICS) {
    const { approach = '', setup = [], keyApis = [], pitfalls = [], code = [] } = getMechanic(id) ?? {}
    for (const field of [approach, setup, keyApis, pitfalls, code]) expect(field.length, id).toBeGreaterThan(0)
    const prose = [approach, ...keyApis, ...pitfalls].join('\n')
    for (const [named, className = '', member = ''] of prose.matchAll(/`(\w+)[.:](\w+)/g)) {
      // The mechanics' own module has the name of a class.
      if (className in classes && className !== 'PlayerData')
        expect(hasMember(className, member), `${id}: ${named}`).toBe(true)
    }
    const everything = [prose, ...code.map(({ source }) => source)].join('\n')
    for (const [named, type = '', item = '\\w+'] of everything.matchAll(/\bEnum\.(\w+)(?:\.(\w+))?/g)) {
      expect(enums[type], `${id}: ${named}`).toMatch(new RegExp(`\\b${item}=`))
    }
  }
})

test('no script waits for a child without a time-out, which the agent is told never to do', () => {
  const sources = MECHANICS.flatMap(({ id }) => getMechanic(id)?.code ?? []).map(({ source }) => source)
  expect(sources.join('\n').match(/.*WaitForChild\([^,)]*\).*/g)).toBeNull()
})
