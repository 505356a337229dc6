import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'
import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { changeSavedPlace, RUN_STOPPED_NO_CHANGE, withPlayStoppedNote } from '../../studio/data-model.ts'
import { luauString } from '../../studio/luau.ts'
import { PATH_WALK, pathLiteral } from '../../studio/path-luau.ts'
import { pathSegments } from '../../studio/paths.ts'
import { refuseBrokenLuau } from '../broken-luau.ts'
import { expectedText, type ToolGroup, tool } from '../tool.ts'
import { errorResult, toToolResult } from '../tool-result.ts'
import { dataModelField, type Toolbox } from '../toolbox.ts'
import { encodePropertiesAndAttributes, type InstanceValues } from './instance-values.ts'

type Chunk = Outcome<{ code: string }>

/** Luau that first finds the instance of each path, as `inst`, and how many have that path, as `instCount`. */
function chunk(paths: Record<string, string>, ...lines: string[]): Chunk {
  if (Object.values(paths).some((path) => pathSegments(path).length === 0)) return refuse('Invalid path')
  const walks = Object.entries(paths).map(
    ([variable, path]) => `local ${variable}, ${variable}Count = instanceAt(${pathLiteral(path)})`,
  )
  return { ok: true, code: [PATH_WALK, ...walks, ...lines].join('\n') }
}

interface NewInstance extends InstanceValues {
  parent_path: string
  class_name: string
  name: string
}

export function buildCreateInstanceCode({ parent_path, class_name, name, ...values }: NewInstance): Chunk {
  const set = encodePropertiesAndAttributes(values)
  if (!set.ok) return set
  return chunk(
    { parent: parent_path },
    `local inst = Instance.new(${luauString(class_name)})`,
    // Without one it is named after its class.
    ...(name ? [`inst.Name = ${luauString(name)}`] : []),
    ...set.lines,
    // Last, so that a value which does not fit leaves nothing behind in the place.
    'inst.Parent = parent',
    'return "created: " .. inst:GetFullName() .. noteOnFirst(parentCount, "its parent is ")',
  )
}

export function buildUpdateInstanceCode({ path, ...values }: InstanceValues & { path: string }): Chunk {
  const set = encodePropertiesAndAttributes(values)
  if (!set.ok) return set
  if (set.lines.length === 0) return refuse('update_instance requires at least one property or attribute')
  return chunk({ inst: path }, ...set.lines, 'return "updated: " .. inst:GetFullName() .. noteOnFirst(instCount)')
}

export const buildMoveInstanceCode = (path: string, newParentPath: string, newName = ''): Chunk =>
  chunk(
    { inst: path, parent: newParentPath },
    'inst.Parent = parent',
    ...(newName ? [`inst.Name = ${luauString(newName)}`] : []),
    'return "moved: " .. inst:GetFullName() .. noteOnFirst(instCount) .. noteOnFirst(parentCount, "its parent is ")',
  )

export const buildDeleteInstanceCode = (path: string): Chunk =>
  chunk(
    { inst: path },
    'local name = inst:GetFullName()',
    'inst.Parent = nil',
    'return "deleted: " .. name .. noteOnFirst(instCount)',
  )

const summary = expectedText('Short summary in the present tense, shown to the user, e.g. "Add a spawn pad".')

const propertiesField = z
  .looseObject({})
  .optional()
  .describe(
    '[x,y,z] becomes a Vector3 and Position a CFrame; a colour property takes [r,g,b] 0-255; enums go by member name ("Neon"); {min,max} is a NumberRange. UDim2, Font and sequences need execute_luau.',
  )

const attributesField = z.looseObject({}).optional().describe('Attribute values: text, number or boolean only.')

const instancePath = z.string().describe('Dot path of the instance, e.g. "game.Workspace.Arena.SpawnPart".')

export function instanceTools({ studio, inDataModel }: Toolbox): ToolGroup {
  async function runInEdit(chunk: Chunk, signal: AbortSignal): Promise<CallToolResult> {
    if (!chunk.ok) return errorResult(chunk.error)
    return toToolResult(withPlayStoppedNote(studio, await changeSavedPlace(studio, chunk.code, signal)))
  }

  return {
    create_instance: tool({
      description:
        'Create a world instance (Part, Model, Folder, RemoteEvent, light …) under a parent. Not for UI, which is built in LocalScripts, and not for scripts, which go through edit_script. A property name the class does not have raises an error, and nothing is created.',
      input: {
        description: summary,
        parent_path: z.string().describe('"game."-prefixed path of the parent, e.g. "game.Workspace.Map".'),
        class_name: z.string().describe('Class to create, e.g. "Part".'),
        name: expectedText('Name of the new instance.'),
        properties: propertiesField,
        attributes: attributesField,
      },
      run: (input, signal) => runInEdit(buildCreateInstanceCode(input), signal),
    }),

    update_instance: tool({
      description:
        'Change properties or attributes of an existing instance by path, with the same value rules as create_instance. For many instances at once use execute_luau.',
      input: {
        description: summary,
        path: instancePath,
        properties: propertiesField.describe('New values by property name.'),
        attributes: attributesField,
      },
      run: (input, signal) => runInEdit(buildUpdateInstanceCode(input), signal),
    }),

    move_instance: tool({
      description:
        'Reparent an instance, optionally renaming it. To rename only, pass the current parent as new_parent_path.',
      input: {
        description: summary,
        path: instancePath,
        new_parent_path: z.string().describe('"game."-prefixed path of the new parent.'),
        new_name: z.string().optional().describe('New name. Omit to keep the current one.'),
      },
      run: ({ path, new_parent_path, new_name }, signal) =>
        runInEdit(buildMoveInstanceCode(path, new_parent_path, new_name), signal),
    }),

    delete_instance: tool({
      description:
        "Destroy an instance and everything under it, scripts included. Orvane cannot undo it; only the user's Ctrl+Z can. Look at its children first (game_tree on its path) when it may hold scripts or the user's work.",
      input: { description: summary, path: instancePath },
      run: ({ path }, signal) => runInEdit(buildDeleteInstanceCode(path), signal),
    }),

    execute_luau: tool({
      description:
        "The general way to change anything that is not a script's own source: create, delete, reparent or configure instances, write any property, drive services. Use `return` for output: print output does not appear in the result (in Play, read prints with get_console_output). `require` gives this tool a copy of the module as it was at the first call, which knows nothing of the running game. So after an edit require a clone that stands beside the module, and destroy the clone; in Play read instances and attributes instead. The scripts of playtest share the game's modules. Always give WaitForChild a time-out. In Edit delete with `Parent = nil`: the user's Ctrl+Z cannot bring back what :Destroy() has removed. Nothing is undone automatically, so keep each call to one purposeful change. A call still waiting on the user has not run yet.",
      input: {
        description: summary,
        code: z.string().describe('Luau to run.'),
        datamodel_type: dataModelField,
      },
      async run({ code, datamodel_type }, signal) {
        const refused = await refuseBrokenLuau({ 'the code': code })
        if (refused) return refused
        return inDataModel(datamodel_type, async (dataModel) => {
          if (signal.aborted) return errorResult(RUN_STOPPED_NO_CHANGE)
          const input = { code, datamodel_type: dataModel }
          return toToolResult(await studio.call('execute_luau', input, { stopped: signal }))
        })
      },
    }),
  }
}
