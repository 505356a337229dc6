/*
 * Turns a mood or a time of day into a Luau snippet that sets up the lighting of a place. The
 * query is scored against the presets, the best one is written out as property assignments, and
 * the runners-up are only named. Nothing here talks to Studio: the result is text that the agent
 * runs itself.
 */
import { LOOK_PRESETS, type LookPreset, type LookValues } from './look-presets.ts'
import { wordsOf } from './search-words.ts'

/** Only whole words count. */
function searchLooks(query: string): LookPreset[] {
  // No synonyms and no partial words apply here: "foggy" does not find the tag "fog".
  const terms = wordsOf(query)
  return LOOK_PRESETS.map((look) => {
    const words = wordsOf(`${look.id} ${look.tags}`)
    // One point for each query word found. "dark night" gives night 2 and spooky 1; "evening" ties
    // sunset and night, and the stable sort keeps sunset first.
    return { look, score: terms.filter((term) => words.includes(term)).length }
  })
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ look }) => look)
}

const c3 = (hex: string) => `Color3.fromHex("${hex}")`

/**
 * The type of the value decides its form: 24 becomes "bloom.Size = 24", while a text is wrapped as
 * a colour.
 */
const assignments = (target: string, values: LookValues): string[] =>
  Object.entries(values).map(([name, value]) => `${target}.${name} = ${typeof value === 'string' ? c3(value) : value}`)

const effect = (variable: string, className: string, values: LookValues): string[] => [
  `local ${variable} = ensure("${className}")`,
  ...assignments(variable, values),
]

/**
 * These lines use the Luau local "sky", so they must follow its declaration. Sun, moon and stars
 * are switched off so that they do not show over the pictured sky.
 */
const skybox = (faces: NonNullable<LookPreset['sky']>): string[] => [
  'local function asset(id) return "rbxassetid://" .. id end',
  'sky.CelestialBodiesShown = false',
  'sky.StarCount = 0',
  ...(['Bk', 'Dn', 'Ft', 'Lf', 'Rt', 'Up'] as const).map((face) => `sky.Skybox${face} = asset(${faces[face]})`),
]

/**
 * Has to open the snippet, since the later lines use both Lighting and ensure.
 */
const SNIPPET_START = `local Lighting = game:GetService("Lighting")
local function ensure(className)
	return Lighting:FindFirstChildOfClass(className) or Instance.new(className, Lighting)
end`

/** Luau that gives a place the look. A second run finds the same objects and sets them again. */
const lookSnippet = ({ id, lighting, atmosphere, bloom, color, sky }: LookPreset): string =>
  [
    SNIPPET_START,
    ...assignments('Lighting', lighting),
    ...effect('atmosphere', 'Atmosphere', atmosphere),
    ...effect('bloom', 'BloomEffect', bloom),
    ...effect('color', 'ColorCorrectionEffect', color),
    'local sky = ensure("Sky")',
    ...(sky ? skybox(sky) : []),
    `print("Look applied: ${id}")`,
  ].join('\n')

const idsOf = (looks: readonly LookPreset[]) => looks.map(({ id }) => id).join(', ')

/** The best look for a mood or a time of day, as the agent reads it. */
export function findLook(query: string): string {
  const [look, ...others] = searchLooks(query)
  // Also reached when the query holds no letters or digits, as it then has no words to score.
  if (!look) {
    return `NO MATCH for "${query}". Available looks: ${idsOf(LOOK_PRESETS)}. Pick the closest one, then adjust one or two values.`
  }
  const alsoClose = others.length > 0 ? ` (also close: ${idsOf(others)})` : ''
  return `${look.id}: ${look.summary}${alsoClose}\n\nRun once with execute_luau in Edit mode, then check a screenshot:\n\n${lookSnippet(look)}`
}
