import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { entriesOf, isRecord } from '../../../shared/outside-data.ts'
import { luauString } from '../../studio/luau.ts'

/** The properties that take an item of an enum, with its name where it differs. */
const ENUM_PROPERTY_TYPES = new Map([
  ...[
    'Material',
    'Font',
    'PartType',
    'SurfaceType',
    'BorderMode',
    'AutomaticSize',
    'HorizontalAlignment',
    'VerticalAlignment',
    'TextXAlignment',
    'TextYAlignment',
    'FillDirection',
    'SortOrder',
    'ScrollBarInset',
    'ZIndexBehavior',
    'ScaleType',
    'ApplyStrokeMode',
    'LineJoinMode',
    'EasingStyle',
    'EasingDirection',
  ].map((name) => [name, name] as const),
  ['Shape', 'PartType'],
  ['ResampleMode', 'ResamplerMode'],
])

const isIdentifier = (text: string) => /^[a-z_]\w*$/i.test(text)

const isTriple = (value: unknown): value is number[] =>
  Array.isArray(value) && value.length === 3 && value.every((part) => typeof part === 'number')

function encodeText(key: string, text: string): string | undefined {
  const type = ENUM_PROPERTY_TYPES.get(key)
  if (!type) return luauString(text)
  if (/^Enum\.[a-z_]\w*\.[a-z_]\w*$/i.test(text)) return text
  return isIdentifier(text) ? `Enum.${type}.${text}` : undefined
}

function encodeTriple(key: string, triple: number[]): string {
  const parts = triple.join(', ')
  if (key === 'Position') return `CFrame.new(${parts})`
  if (!/Color3?$/.test(key)) return `Vector3.new(${parts})`
  const colour = triple.some((part) => part > 1) ? `Color3.fromRGB(${parts})` : `Color3.new(${parts})`
  return key === 'BrickColor' ? `BrickColor.new(${colour})` : colour
}

/** The Luau expression for a property's value; undefined when the value has no form that is sure to fit. */
export function encodePropertyValue(key: string, value: unknown): string | undefined {
  if (typeof value === 'string') return encodeText(key, value)
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  if (isTriple(value)) return encodeTriple(key, value)
  if (!isRecord(value)) return undefined
  if (isTriple(value.Position)) return `CFrame.new(${value.Position.join(', ')})`
  const { min, max } = value
  return typeof min === 'number' && typeof max === 'number' ? `NumberRange.new(${min}, ${max})` : undefined
}

/**
 * `change` makes one change. What was changed before one that fails stays so, and the error names it; a new instance
 * is not in the place yet.
 * `setProperty`: a name only hints at a type. Lighting.Ambient is a colour, and an emitter's Shape has an enum of its own.
 */
const SET_VALUES = `local changed = {}
local function change(name, assign)
	local succeeded, problem = pcall(assign)
	if succeeded then
		table.insert(changed, name)
	elseif #changed > 0 and inst.Parent then
		error(tostring(problem) .. "\\nChanged before this error: " .. table.concat(changed, ", "), 0)
	else
		error(problem, 0)
	end
end
local function setProperty(name, given, assignGuess)
	local fits, problem = pcall(assignGuess)
	if fits then return end
	local current = inst[name]
	local kind = typeof(current)
	local value
	if type(given) == "table" then
		local color = if math.max(unpack(given)) > 1 then Color3.fromRGB(unpack(given)) else Color3.new(unpack(given))
		if kind == "Color3" then value = color
		elseif kind == "BrickColor" then value = BrickColor.new(color)
		elseif kind == "Vector3" then value = Vector3.new(unpack(given))
		elseif kind == "CFrame" then value = CFrame.new(unpack(given)) * current.Rotation end
	elseif kind == "BrickColor" then
		value = BrickColor.new(given)
		-- Roblox takes grey for a name that it does not know.
		if value.Name ~= given then error('There is no BrickColor "' .. given .. '"', 0) end
	elseif kind == "EnumItem" then value = current.EnumType[string.match(given, "[^.]*$")]
	elseif kind == "string" then value = given end
	if value == nil then error(problem, 0) end
	inst[name] = value
end`

const changeLine = (name: string, line: string) => `change(${luauString(name)}, function() ${line} end)`

function propertyLine(name: string, value: unknown): Outcome<{ line: string }> {
  if (name === 'Source') return refuse('Property "Source" is the text of a script. Change it with edit_script.')
  if (!isIdentifier(name)) return refuse(`Property "${name}" is not a property name.`)
  const expression = encodePropertyValue(name, value)
  if (expression === undefined) {
    return refuse(
      `Property "${name}" has a value this tool cannot encode (supported: number, boolean, string, enum member name, [x,y,z] as Vector3/CFrame position, [r,g,b] on Color properties, {min,max} NumberRange). Set it with execute_luau instead.`,
    )
  }
  // A part is moved without turning it upright.
  const line =
    name === 'Position' && expression.startsWith('CFrame.')
      ? `inst.CFrame = ${expression} * inst.CFrame.Rotation`
      : `inst.${name} = ${expression}`
  const given = typeof value === 'string' ? luauString(value) : isTriple(value) && `{ ${value.join(', ')} }`
  return { ok: true, line: changeLine(name, given ? `setProperty("${name}", ${given}, function() ${line} end)` : line) }
}

function attributeLine(name: string, value: unknown): Outcome<{ line: string }> {
  const isPlain = typeof value === 'number' || typeof value === 'boolean'
  if (!isPlain && typeof value !== 'string') return refuse(`Attribute "${name}" must be string|number|boolean`)
  const line = `inst:SetAttribute(${luauString(name)}, ${isPlain ? value : luauString(value)})`
  return { ok: true, line: changeLine(name, line) }
}

export interface InstanceValues {
  properties?: Record<string, unknown>
  attributes?: Record<string, unknown>
}

/** The Luau lines that set the values on `inst`, or everything that is wrong with them. */
export function encodePropertiesAndAttributes({
  properties,
  attributes,
}: InstanceValues): Outcome<{ lines: string[] }> {
  const given = (values: unknown) => entriesOf(values).filter(([, value]) => value !== null && value !== undefined)
  const encoded = [
    ...given(properties).map(([name, value]) => propertyLine(name, value)),
    ...given(attributes).map(([name, value]) => attributeLine(name, value)),
  ]
  const errors = encoded.flatMap((result) => (result.ok ? [] : result.error))
  if (errors.length > 0) return refuse(errors.join('; '))
  const lines = encoded.flatMap((result) => (result.ok ? result.line : []))
  return { ok: true, lines: lines.length > 0 ? [SET_VALUES, ...lines] : [] }
}
