import { z } from 'zod'
import { truncateTextTail } from '../../studio/console-text.ts'
import { luauString, returnedString } from '../../studio/luau.ts'
import { PATH_WALK, pathLiteral } from '../../studio/path-luau.ts'
import { belowGame } from '../../studio/paths.ts'
import { createAnnotations } from '../instances/annotate.ts'
import { tool } from '../tool.ts'
import { textResult, toToolResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

const INSPECT_MAX_CHARS = 8000

const LIGHTING_PROPERTIES = [
  'Ambient',
  'OutdoorAmbient',
  'Brightness',
  'ClockTime',
  'ExposureCompensation',
  'GlobalShadows',
  'FogStart',
  'FogEnd',
  'FogColor',
  'EnvironmentDiffuseScale',
  'EnvironmentSpecularScale',
]

/** Studio describes services without their properties. */
const isBareLighting = (text: string) => text.includes('"className":"Lighting"') && /"properties":\s*\[\s*\]/.test(text)

const isPropertyName = (name: string) => /^[a-z_]\w*$/i.test(name)

export const buildReadPropertiesCode = (path: string, names: string[]) => `${PATH_WALK}
local path = ${pathLiteral(path)}
local found = instancesAt(path)
-- Studio's own summary takes the path in any letter case.
if #found == 0 then found = instancesAt(path, true) end
local instance = found[1]
if not instance then return "NOT_FOUND" end
local lines = if #found > 1 then { "Of" .. noteOnFirst(#found) .. ":" } else {}
for _, name in { ${names.filter(isPropertyName).map(luauString).join(', ')} } do
	local isReadable, value = pcall(function() return instance[name] end)
	table.insert(lines, name .. " = " .. if isReadable then tostring(value) else "<unreadable: " .. tostring(value) .. ">")
end
return table.concat(lines, "\\n")`

export function readInstanceTool(toolbox: Toolbox) {
  const { studio, inDataModel } = toolbox
  const { annotateModelBoundingBox } = createAnnotations(toolbox)

  return tool({
    description:
      'Read ONE instance by path: class, key properties, attributes and a summary of its immediate children. Use it instead of dumping the whole tree when you need facts about one specific instance. If attributes come back missing, do not retry: glob again or ask the user.',
    input: {
      path: z
        .string()
        .describe('Dot path, e.g. "Workspace.Arena.SpawnPart" or "game.ReplicatedStorage.Remotes.Purchase".'),
      properties: z
        .array(z.string())
        .max(20)
        .optional()
        .describe(
          'Property names to read directly, e.g. ["Ambient","Brightness"]. Use it when the summary shows an empty property list, as it does for Lighting and other services.',
        ),
    },
    run: ({ path: given, properties = [] }) =>
      // A running game has other instances than the saved place, and the client's copy has no server scripts.
      inDataModel(undefined, async (datamodel_type) => {
        const path = belowGame(given)
        const summary = await annotateModelBoundingBox(await studio.call('inspect_instance', { path }), path)
        if (!summary.ok) return toToolResult(summary)
        const names = properties.length > 0 ? properties : isBareLighting(summary.text) ? LIGHTING_PROPERTIES : []
        const result = (properties = '') =>
          textResult(truncateTextTail(summary.text + properties, INSPECT_MAX_CHARS).text)
        if (names.length === 0) return result()
        const read = await studio.call('execute_luau', { code: buildReadPropertiesCode(path, names), datamodel_type })
        return result(
          read.ok
            ? `\n\nproperties (read directly):\n${returnedString(read.text).trim()}`
            : `\n\n(direct property read failed: ${read.error})`,
        )
      }),
  })
}
