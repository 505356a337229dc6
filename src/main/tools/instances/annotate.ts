import { fieldsOf, isFilledText, recordsIn, trimmedText } from '../../../shared/outside-data.ts'
import { readableModel } from '../../studio/data-model.ts'
import { gameTreeNodes } from '../../studio/game-tree.ts'
import { returnedString } from '../../studio/luau.ts'
import { PATH_WALK, pathLiteral } from '../../studio/path-luau.ts'
import { pathSegments } from '../../studio/paths.ts'
import type { StudioResult } from '../../studio/result.ts'
import type { Toolbox } from '../toolbox.ts'
import { buildScriptScanCode, formatScriptScanNote, parseScriptScan } from './annotate-scripts.ts'

const withNote = (result: StudioResult & { ok: true }, note: string): StudioResult => ({
  ...result,
  text: `${result.text}\n\n${note}`,
})

const answerOf = (result: StudioResult) => fieldsOf(result.ok && result.json)

const buildBoundingBoxCode = (path: string) => `${PATH_WALK}
local path = ${pathLiteral(path)}
local model = instancesAt(path)[1] or instancesAt(path, true)[1]
if not model or not model:IsA("Model") then return "NOT_FOUND" end
local succeeded, frame, size = pcall(model.GetBoundingBox, model)
if not succeeded then return "ERROR" end
return string.format("%.3f,%.3f,%.3f|%.3f,%.3f,%.3f", frame.X, frame.Y, frame.Z, size.X, size.Y, size.Z)`

/**
 * Notes on a Studio result that save the model its next question. A note that cannot be made is left out.
 */
export function createAnnotations({ studio, preferredDataModel }: Pick<Toolbox, 'studio' | 'preferredDataModel'>) {
  const runLuau = (code: string, datamodel_type: string) => studio.call('execute_luau', { code, datamodel_type })

  return {
    /** Where a generated model stands in the place. */
    async annotateGeneratedModel(result: StudioResult, prompt: string): Promise<StudioResult> {
      if (!result.ok) return result
      const { name, Name, title } = answerOf(result)
      const wanted = trimmedText(name || Name || title || prompt).toLowerCase()
      if (!wanted) return result
      const search = { datamodel_type: await readableModel(studio), path: 'Workspace', max_depth: 1 }
      const nodes = gameTreeNodes(await studio.call('search_game_tree', search)) ?? []
      // The new one stands behind others of its name.
      const model = nodes.findLast((node) => trimmedText(node.name).toLowerCase() === wanted)
      if (!model?.fullPath) return result
      return withNote(result, `Path: ${model.fullPath}${model.childSummary ? ` (${model.childSummary})` : ''}`)
    },

    /** Studio may put an asset that is no model into one. */
    async annotateWrappedInsert(result: StudioResult, requestedType?: string): Promise<StudioResult> {
      if (!result.ok || !requestedType || ['Model', 'Package'].includes(requestedType)) return result
      const [wrapper] = recordsIn(answerOf(result).insertedInstances)
      if (!wrapper?.fullPath || wrapper.className !== 'Model') return result
      const { children } = answerOf(await studio.call('inspect_instance', { path: wrapper.fullPath }))
      const inside = recordsIn(fieldsOf(children).immediateChildren)
      const asset = inside.length === 1 ? inside[0] : inside.find((child) => child.className === requestedType)
      if (!asset?.path) return result
      return withNote(
        result,
        `Note: StudioMCP wrapped this ${requestedType} in a container Model. The actual ${requestedType} is at ${asset.path} — use that path for ${requestedType}-specific properties/operations, not ${wrapper.fullPath}.`,
      )
    },

    async annotateInsertedScripts(result: StudioResult): Promise<StudioResult> {
      const inserted = recordsIn(answerOf(result).insertedInstances).map(({ fullPath }) => fullPath)
      const paths = inserted.filter(isFilledText)
      if (!result.ok || paths.length === 0) return result
      const reply = await runLuau(buildScriptScanCode(paths), await readableModel(studio))
      const scan = reply.ok && parseScriptScan(reply.text)
      return scan ? withNote(result, formatScriptScanNote(scan)) : result
    },

    async annotateModelBoundingBox(result: StudioResult, path: string): Promise<StudioResult> {
      if (!result.ok || answerOf(result).className !== 'Model' || pathSegments(path).length === 0) return result
      const reply = await runLuau(buildBoundingBoxCode(path), await preferredDataModel())
      const numbers = reply.ok ? returnedString(reply.text).trim().split(/[,|]/) : []
      if (numbers.length !== 6 || !numbers.every((number) => /^-?[\d.]+$/.test(number))) return result
      const [x, y, z, width, height, depth] = numbers
      return withNote(result, `Bounding box: center (${x}, ${y}, ${z}), size ${width} x ${height} x ${depth}`)
    },
  }
}
