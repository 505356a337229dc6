import { z } from 'zod'
import { type ToolContext, tool, unnamedSide } from './tool.ts'

const size = z.object({ x: z.number(), y: z.number(), z: z.number() }).optional()
const segmentation = z.string().optional()
const partNames = z.string().optional()

/** Real ones think for minutes; these are done at once. `delayMs` in the faults makes them slow. */
const create = async (context: ToolContext, what: string, wish: object) =>
  JSON.stringify(await context.place.ask('create', { side: await unnamedSide(context), what, ...wish }))

export const creationTools = {
  generate_mesh: tool(
    'Makes a textured mesh from a description.',
    z.object({
      textPrompt: z.string(),
      segmentation,
      partNames,
      size,
      maxTriangles: z.int().min(12).max(20_000).optional(),
    }),
    ({ textPrompt: prompt, ...wish }, context) => create(context, 'model', { ...wish, prompt, isMesh: true }),
  ),
  generate_procedural_model: tool(
    'Builds a model of parts from a description.',
    z.object({ prompt: z.string(), segmentation, partNames }),
    (wish, context) => create(context, 'model', wish),
  ),
  generate_material: tool(
    'Makes a material variant from a description.',
    z.object({
      materialId: z.string(),
      materialDescription: z.string(),
      baseMaterial: z.string(),
      materialPattern: z.string(),
    }),
    (wish, context) => create(context, 'material', wish),
  ),
  generate_texture: tool(
    'Gives a mesh a new texture.',
    z.object({ instance_path: z.string(), textPrompt: z.string() }),
    (wish, context) => create(context, 'texture', wish),
  ),
  segment_mesh: tool(
    'Splits a mesh into named parts.',
    z.object({ instance_path: z.string(), parts: z.array(z.string()).min(1).max(5) }),
    (wish, context) => create(context, 'segments', wish),
  ),
}
