/*
 * Starts Studio's AI generators and returns their outcome as a tool result. Every generator goes
 * through callGeneration, which finds the open place, runs the request in the saved place and adds
 * a note if the game was stopped for it. The handlers translate the tool's input into the names
 * each generator expects and settle defaults. Materials are checked before that call, and new
 * models are annotated after it.
 */
import { z } from 'zod'
import { inSavedPlace, withPlayStoppedNote } from '../../studio/data-model.ts'
import { belowGame } from '../../studio/paths.ts'
import { failedResult, type StudioResult } from '../../studio/result.ts'
import { createAnnotations } from '../instances/annotate.ts'
import { type ToolGroup, tool } from '../tool.ts'
import { errorResult, toToolResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

/**
 * Ten minutes. It serves both as the wait between signs of progress and as the limit for the whole
 * call.
 */
const GENERATION_TIMEOUT_MS = 600_000

/** Roblox turns any other base into Plastic without saying so. */
// biome-ignore format: forty short names
const GENERATABLE_BASE_MATERIALS = [
  'Plastic', 'SmoothPlastic', 'Wood', 'WoodPlanks', 'Marble', 'Basalt', 'Slate', 'CrackedLava', 'Concrete', 'Limestone',
  'Granite', 'Pavement', 'Brick', 'Pebble', 'Cobblestone', 'Rock', 'Sandstone', 'CorrodedMetal', 'DiamondPlate', 'Foil',
  'Metal', 'Grass', 'LeafyGrass', 'Sand', 'Fabric', 'Snow', 'Mud', 'Ground', 'Asphalt', 'Salt', 'Ice', 'Glacier',
  'Cardboard', 'Carpet', 'CeramicTiles', 'ClayRoofTiles', 'RoofShingles', 'Leather', 'Plaster', 'Rubber',
]

/**
 * Zero and negative lengths are refused, as a bounding box needs a real extent on each axis.
 */
const studs = z.number().positive()

/** Studio's AI generators, which may work for minutes. */
export function generationTools(toolbox: Toolbox): ToolGroup {
  // Sends one request to the named Studio tool. Failures come back as a StudioResult like any
  // other, so callers pass the result on without a check of their own.
  async function callGeneration(
    name: string,
    input: Record<string, unknown>,
    signal: AbortSignal,
  ): Promise<StudioResult> {
    // Looked up first, so that without an open place nothing is sent and no running game is
    // stopped.
    const studioId = await toolbox.resolveStudioId()
    if (!studioId)
      return failedResult('isError', 'No active Studio place — open a place and reconnect before generating.')
    const { studio } = toolbox
    // Each progress report restarts the timeout, but the total limit is just as long, so a
    // generator that keeps reporting still ends after ten minutes. The signal lets the user's stop
    // reach a request that is under way.
    const callOptions = {
      timeout: GENERATION_TIMEOUT_MS,
      resetTimeoutOnProgress: true,
      maxTotalTimeout: GENERATION_TIMEOUT_MS,
      stopped: signal,
    }
    // Kept as a function because the request must not start until inSavedPlace has left play mode;
    // a model generated into a running game would vanish when it stops. The studio_id comes after
    // the spread, so no input can override it.
    const generate = () => studio.call(name, { ...input, studio_id: studioId }, callOptions)
    const generated = await inSavedPlace(studio, generate, signal)
    // Added last, on top of whatever the generator answered, so that the model learns its running
    // game has ended.
    return withPlayStoppedNote(studio, generated)
  }

  return {
    generate_model: tool({
      description:
        'Generate a new 3D object with AI and insert it into the workspace. Kind "mesh" (the default, and preferred) is a textured generated mesh, better for complex, organic or detailed shapes. Kind "procedural" is built from primitive parts with tunable attributes: only for a simpler object, already split into parts that the user can tweak without regenerating. Generation takes a while. Prefer search_asset first when a suitable asset likely exists.',
      input: {
        prompt: z.string().describe("What to create, in the user's own words."),
        kind: z.enum(['mesh', 'procedural']).optional().describe('Default "mesh".'),
        part_names: z
          .string()
          .optional()
          .describe(
            'Comma-separated parts when the user named specific ones, e.g. "body, left wheel, right wheel". At most 8.',
          ),
        single_piece: z.boolean().optional().describe('true when the user explicitly asked for one undivided piece.'),
        size: z
          .object({ x: studs, y: studs, z: studs })
          .optional()
          .describe(
            'Mesh only: the bounding box in studs that the object should fit, e.g. a door {x:4, y:7, z:0.5}. Give it whenever the object has a natural scale.',
          ),
        max_triangles: z
          .int()
          .min(12)
          .max(20_000)
          .optional()
          .describe('Mesh only: the triangle budget. Lower it for props that appear many times.'),
      },
      async run({ prompt, kind = 'mesh', part_names, single_piece, size, max_triangles }, signal) {
        // An empty string counts as no names; otherwise it would ask for explicit parts without
        // naming one.
        const partNames = part_names || undefined
        // single_piece decides first and gives "none". Without it, names such as "frame, leaf"
        // give "explicit", and with neither the value stays undefined and the generator chooses.
        const parts = { segmentation: single_piece ? 'none' : partNames && 'explicit', partNames }
        // The two generators name the prompt differently, and size and triangle budget go to the
        // mesh generator alone. For a procedural model they are dropped without a message, as
        // their descriptions say "Mesh only".
        const generated =
          kind === 'mesh'
            ? await callGeneration(
                'generate_mesh',
                { textPrompt: prompt, ...parts, size, maxTriangles: max_triangles },
                signal,
              )
            : await callGeneration('generate_procedural_model', { prompt, ...parts }, signal)
        // The prompt goes along to help report the new object, so that "old door" comes back with
        // the path Workspace.Old Door, which later calls can use. A failed result passes through
        // here as well.
        return toToolResult(await createAnnotations(toolbox).annotateGeneratedModel(generated, prompt))
      },
    }),

    generate_material: tool({
      description:
        "Generate a MaterialVariant with AI. Returns a BaseMaterial and a variant Name. To use it, set both on a BasePart's Material and MaterialVariant properties with execute_luau.",
      input: {
        material_id: z.string().describe('Name of the generated variant, e.g. "RustedIron".'),
        description: z.string().describe('What the material should look like.'),
        base_material: z
          .string()
          .describe(
            'The closest built-in Material, e.g. Metal, Wood, Concrete, Plastic. Never Glass, Neon or ForceField. An invalid value errors here instead of silently becoming Plastic.',
          ),
        pattern: z.enum(['Regular', 'Organic']).optional().describe('Default "Regular".'),
      },
      async run({ material_id, description, base_material, pattern = 'Regular' }, signal) {
        // Outer spaces are forgiven, capitals are not: " Metal " is accepted, "metal" is refused.
        // The trimmed name is also the one that is sent.
        const baseMaterial = base_material.trim()
        // Checked here because Roblox would report success and deliver Plastic. A refusal comes
        // before callGeneration, so it costs no generation and does not stop a running game, and
        // the full list lets the model correct itself in one step.
        if (!GENERATABLE_BASE_MATERIALS.includes(baseMaterial)) {
          return errorResult(
            `base_material "${baseMaterial}" is not supported (Glass/Neon/ForceField silently become Plastic server-side). Use one of: ${GENERATABLE_BASE_MATERIALS.join(', ')}`,
          )
        }
        // The pattern has its default filled in by now, so Studio is told one each time and need
        // not have a default of its own.
        const wish = {
          materialId: material_id,
          materialDescription: description,
          baseMaterial,
          materialPattern: pattern,
        }
        return toToolResult(await callGeneration('generate_material', wish, signal))
      },
    }),

    generate_texture: tool({
      description:
        'Re-texture an existing mesh with AI from a text description ("rusty metal", "mossy stone"). It replaces the source MeshPart or Model in place and Orvane cannot undo it: use it only on something the user asked to restyle, or on a copy you made first. For a flat surface use generate_material instead. Only MeshParts and Models of MeshParts work.',
      input: {
        instance_path: z.string().describe('game.-prefixed path of the MeshPart or Model.'),
        text_prompt: z.string().describe('The look you want, in plain words.'),
      },
      // The model writes paths with a leading "game.", which Studio's generators do without:
      // "game.Workspace.Old Door" is sent as "Workspace.Old Door".
      run: async ({ instance_path, text_prompt }, signal) =>
        toToolResult(
          await callGeneration(
            'generate_texture',
            { instance_path: belowGame(instance_path), textPrompt: text_prompt },
            signal,
          ),
        ),
    }),

    segment_mesh: tool({
      description:
        'Split an existing mesh into up to 5 named sub-parts with AI (e.g. ["head","body","tail"]), so that the pieces can be moved, welded or animated separately. Returns a new Model next to the source, which stays. Only worth it for something you will animate or articulate. When you are making the object anyway, a new generate_model with part_names is usually better.',
      input: {
        instance_path: z.string().describe('game.-prefixed path of the MeshPart or Model to split.'),
        parts: z.array(z.string()).min(1).max(5).describe('The names of the parts.'),
      },
      // Takes the same shortened path as generate_texture. The source has to exist already, since
      // this splits a mesh and does not create one.
      run: async ({ instance_path, parts }, signal) =>
        toToolResult(await callGeneration('segment_mesh', { instance_path: belowGame(instance_path), parts }, signal)),
    }),
  }
}
