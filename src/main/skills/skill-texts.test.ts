import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { openLuau } from '../../../stand-ins/studio/luau-machine.ts'
import { robloxApi } from '../../../stand-ins/studio/roblox-api.ts'
import { bareToolName, STUDIO_TOOL_NAMES } from '../../shared/tool-names.ts'
import { ACTIVE_SKILLS_MAX_CHARS } from '../prompts/turn-context.ts'
import { officialDocUrl } from '../tools/docs/docs-urls.ts'
import { LAYOUT_SLUGS, SKILL_NAMES, THEMES, type ThemeSkill, UI_PACK } from './skill-catalogue.ts'
import { createSkillLibrary, readSkillTexts, skillLabel } from './skill-library.ts'

const texts = readSkillTexts()
const library = createSkillLibrary(texts)
const themes = Object.keys(THEMES) as ThemeSkill[]
const skills = SKILL_NAMES.filter((name) => name !== UI_PACK).map((name) => [name, texts.skill(name)] as const)
const guides = LAYOUT_SLUGS.flatMap((slug) => [undefined, ...themes].map((theme) => texts.layout(slug, theme)))

const words = (list: string) => list.trim().split(/\s+/)
const found = (text: string, pattern: RegExp) => [...new Set(text.match(pattern))]

/** Names that the samples make up, and names of Roblox that its declarations do not hold. */
const OTHER_NAMES = words(`
  OrvaneUI GripUtil RoundState TimeLeft BuyItem PlayerData LastAttackerId OrvaneTest CrossesEdge NaN UVs
  TouchesUseCollisionGroups StreamingMinRadius StreamingTargetRadius Lighting.Technology RightHand HumanoidRootPart
  Workspace.TouchesUseCollisionGroups Workspace.Shop ReplicatedStorage.Remotes
  StarterPlayer.StarterPlayerScripts PlayerGui.Shop`)

/** Arguments of tools and Blender's own names, which are written like tools. */
const ARGUMENTS = words(`
  asset_type attachment_indexes audio_max_duration audio_min_duration camera_position client_code datamodel_type
  instance_path is_start key_code look_at_position mouse_button screen_gui_names screenshot_at_seconds
  screenshot_on_marker server_code setup_code timeout_seconds wait_seconds ship_quality ui_conventions`)

const api = robloxApi()
const declarations = join(dirname(createRequire(import.meta.url).resolve('@rbxts/types/package.json')), 'include')
const valueTypeNames = found(readFileSync(join(declarations, 'roblox.d.ts'), 'utf8'), /\w+/g)
const itemsOf = (enumName: string) => found(api.enums[enumName] ?? '', /\w+(?==)/g)

function membersOf(className: string): string[] {
  const [parent = '', , members] = api.classes[className]?.split('|') ?? []
  return members === undefined ? [] : [...found(members, /(?<=^[-+~]*|,[-+~]*)\w+/g), ...membersOf(parent)]
}

const robloxNames = new Set([
  ...Object.keys(api.classes).flatMap((name) => [name, ...membersOf(name)]),
  ...Object.keys(api.enums).flatMap((name) => [name, ...itemsOf(name)]),
  ...valueTypeNames,
])

function unknownRobloxNames(text: string): string[] {
  const isItem = ([, enumName = '', item = '']: string[]) => itemsOf(enumName).includes(item)
  const isMember = ([owner = '', member = '']: string[]) => !api.classes[owner] || membersOf(owner).includes(member)
  return [
    ...found(text, /\b[A-Z][A-Za-z\d]*[a-z][A-Z]\w*/g).filter((name) => !robloxNames.has(name)),
    ...found(text, /\bEnum\.\w+\.\w+/g).filter((name) => !isItem(name.split('.'))),
    ...found(text.replaceAll('workspace', 'Workspace'), /(?<![.\w])[A-Z]\w+[.:][A-Z]\w+/g).filter(
      (name) => !isMember(name.split(/[.:]/)),
    ),
  ].filter((name) => !OTHER_NAMES.includes(name))
}

describe.each([...skills, ['layout guides', guides.join('\n')] as const])('%s', (name, text) => {
  test('names only what Roblox and the tool catalogue have', () => {
    // The tables of analytics hold names of the web API.
    const [before, after = ''] = text.split(/^## Analytics$[\s\S]*?(?=^## )/m)
    expect(unknownRobloxNames(`${before}${after}`.replace(/\S*\/docs\/\S+/g, ''))).toEqual([])

    const tools = Object.values(STUDIO_TOOL_NAMES).map(bareToolName)
    // Where the tool is missing, its sentence is left out, and the one before would go with it.
    expect(text).not.toMatch(new RegExp(`[.!?]\\s+(?:${tools.join('|')})\\b`))
    const likeTools = name === 'blender' ? /\b(?:blender|read|screen)_[a-z_]+\b(?!\(use)/g : /\b[a-z]+(?:_[a-z]+)+\b/g
    expect(found(text, likeTools).filter((word) => ![...tools, ...ARGUMENTS].includes(word))).toEqual([])
  })
})

test('every text has its heading, and no line that would pass for the label of another skill', () => {
  for (const [name, text] of skills) {
    expect(text).toMatch(new RegExp(`^# Skill: ${name}\n[\\n\\t -~]+\n$`))
    expect(text).not.toMatch(/^### [^(\n]+(?: \(layout: .+\))?$/m)
  }
})

test('every page of the documentation is named by an address that docs_read takes', () => {
  const addresses = skills.flatMap(([, text]) => found(text, /\S*\/docs\/\S+/g))
  expect(addresses.filter((address) => !officialDocUrl(address))).toEqual([])
})

test('every Luau sample compiles', async () => {
  const luau = await openLuau()
  const samples = skills.flatMap(([name, text]) =>
    found(text, /(?<=^```lua\n)[\s\S]+?(?=^```$)|^local playerGui[\s\S]+?\n\n/gm).map((code) => ({ name, code })),
  )
  expect(samples.length).toBeGreaterThan(10)
  expect(samples.map(({ name, code }) => luau.compile(code, name)).filter((it) => typeof it === 'string')).toEqual([])
  luau.close()
})

test.each(LAYOUT_SLUGS)('the guides of %s', (slug) => {
  const [plain, studs, rounded] = [undefined, ...themes].map((theme) => texts.layout(slug, theme).split('\n\n'))
  expect(plain).toHaveLength(4)
  expect(studs).toHaveLength(5)
  expect([plain?.[0], studs?.[0]]).toEqual([`# Layout: ${slug}`, `# Layout: ${slug}`])
  expect(studs?.[3]).toMatch(/^Purpose: /)
  expect(rounded?.slice(5)).toEqual(slug === 'shop-grid' ? [expect.stringMatching(/^Rounded treatment: /)] : [])
})

describe('the characters that a chat keeps of its skills', () => {
  const fits = (...activations: ReturnType<typeof library.activate>[]) =>
    activations
      .flatMap((activation) => (activation.ok ? activation.parts : expect.unreachable(activation.error)))
      .map((part) => `### ${skillLabel(part)}\n${part.text}`)
      .join('\n\n---\n\n').length <= ACTIVE_SKILLS_MAX_CHARS
  const GAMEPLAY =
    'npc-pathfinding-ai combat-and-hit-detection round-game-loop character-lifecycle physics-and-performance'

  test.each([
    ['game-design playtesting assets', true],
    ['game-design playtesting troubleshooting', true],
    ['scripting-architecture assets fixing-grips animations', true],
    ['networking data-stores monetization', true],
    ['monetization live-game', true],
    [GAMEPLAY, true],
    [`${GAMEPLAY} data-stores`, false],
    ['live-game monetization data-stores', false],
    ['blender live-game', false],
  ])('%s fit together: %s', (names, expected) => {
    expect(fits(...words(names).map((name) => library.activate(name)))).toBe(expected)
  })

  test('hold everything that one call for UI loads', () => {
    for (const layout of LAYOUT_SLUGS) {
      for (const theme of themes) expect(fits(library.activate(UI_PACK, { layout, theme, icons: true }))).toBe(true)
    }
  })
})
