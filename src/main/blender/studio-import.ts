import type { ZodType } from 'zod'
import { errorMessage, type Outcome, refuse } from '../../shared/outcome.ts'
import { fieldsOf, textOf } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { parseLuauJson, returnedString } from '../studio/luau.ts'
import {
  buildAnimationScript,
  buildImageScript,
  buildPartScript,
  type ClipAnswer,
  clipAnswer,
  type PartAnswer,
  type Placement,
  type PlacementAnswer,
  partAnswer,
  placementAnswer,
  placeScript,
  type UploadAnswer,
  uploadAnswer,
} from './builders.ts'
import type { BlenderBone, BlenderClip, BlenderExport, BlenderImage, BlenderPart } from './export-format.ts'
import type { BlenderContext } from './runtime.ts'
import {
  cleanupScript,
  clipHash,
  imageKey,
  partHash,
  serializePart,
  stageChunkScripts,
  stageClipChunkScripts,
  stageImageChunkScripts,
  stageResetScript,
} from './staging.ts'

/** What an import needs of the run's Studio window. */
export interface ImportTarget extends Pick<BlenderContext, 'uploadCache' | 'stagingQueue'> {
  /** Stops a running Play; resolves with the note that says so, or with an empty text. */
  ensureEditMode(): Promise<string>
  /** Runs a chunk in the Edit data model. */
  runLuau(code: string): Promise<Outcome<{ text: string }>>
  /** Fires when the run is stopped. Nothing more is uploaded or placed then. */
  signal: AbortSignal
}

export type Named<Answer> = Answer & { name: string }
export type ClipOutcome = Named<Outcome<ClipAnswer & { length: number }>>

export interface ImportedModel {
  placement: PlacementAnswer
  parts: Named<PartAnswer>[]
  images: Named<UploadAnswer>[]
  clips: ClipOutcome[]
  /** Undefined when the model has no rig. */
  bones?: number
}

/** A builder answered that it could not build. */
class BuilderRefusal extends Error {}

const STOPPED = 'The run was stopped.'

/** Gives the error of a failed step its context. */
const failAs = (context: string) => (cause: unknown) => Promise.reject(new Error(`${context}: ${errorMessage(cause)}`))

/** The steps between the reset of the staged data and its cleanup. Each rejects when it fails. */
function createSteps({ runLuau, uploadCache, signal }: ImportTarget, owner: string) {
  async function run(code: string): Promise<string> {
    const reply = signal.aborted ? refuse(STOPPED) : await runLuau(code)
    if (!reply.ok) throw new Error(reply.error)
    return reply.text
  }

  async function build<Answer>(code: string, schema: ZodType<Answer>): Promise<Answer> {
    const text = await run(code)
    const read = parseLuauJson(text)
    if (!read.ok) throw new Error(read.error)
    const { ok, error } = fieldsOf(read.value)
    if (ok === false) throw new BuilderRefusal(textOf(error) || 'unknown')
    const { data } = schema.safeParse(read.value)
    if (!data) throw new Error(`Studio returned unreadable output: ${cutHead(text, 300)}`)
    return data
  }

  return {
    /** Of the game. */
    owner,
    build,
    isUploaded: (cacheKey: string) => uploadCache.has(cacheKey),

    async stage(chunks: string[]) {
      for (const chunk of chunks) await run(chunk)
    },

    /** Runs a builder with the cached asset id, if there is one, and caches the id of a new upload. */
    async upload<Answer extends UploadAnswer>(
      cacheKey: string,
      script: (cachedId?: string) => string,
      schema: ZodType<Answer & { isKept?: boolean }>,
    ): Promise<Answer> {
      const answer = await build(script(uploadCache.get(cacheKey)), schema)
      if (answer.persisted && answer.assetId && !answer.isKept) uploadCache.set(cacheKey, answer.assetId)
      return answer
    },
  }
}

type Steps = ReturnType<typeof createSteps>

/** Does the work with the staged data to itself, and removes the data however the work ends. */
const withStaging = <Result>(target: ImportTarget, noun: string, work: (steps: Steps) => Promise<Result>) =>
  target.stagingQueue(async (): Promise<Outcome<Result & { playNote: string }>> => {
    if (target.signal.aborted) return refuse(STOPPED)
    const playNote = await target.ensureEditMode()
    const reset = await target.runLuau(stageResetScript())
    if (!reset.ok) return refuse(`Studio did not accept the ${noun}: ${reset.error}`)
    try {
      return { ok: true, playNote, ...(await work(createSteps(target, returnedString(reset.text)))) }
    } catch (cause) {
      return refuse(errorMessage(cause))
    } finally {
      await target.runLuau(cleanupScript())
    }
  })

async function sendImage(
  steps: Steps,
  { key, image, assetName }: { key: string; image: BlenderImage; assetName: string },
  failure: { staging: string; building: string },
) {
  const cacheKey = `img:${key}`
  const wasUploaded = steps.isUploaded(cacheKey)
  if (!wasUploaded) await steps.stage(stageImageChunkScripts(key, image.b64)).catch(failAs(failure.staging))
  const script = (cachedId?: string) => buildImageScript(key, image, assetName, cachedId)
  return { ...(await steps.upload(cacheKey, script, uploadAnswer).catch(failAs(failure.building))), wasUploaded }
}

async function sendTexture(steps: Steps, key: string, image: BlenderImage, modelName: string) {
  const name = image.source || key
  const assetName = `${modelName}_${image.source || 'texture'}`
  const failure = { staging: `Staging texture ${name} failed`, building: `Building texture ${name} failed` }
  return { ...(await sendImage(steps, { key, image, assetName }, failure)), name }
}

async function sendPart(steps: Steps, part: BlenderPart, index: number) {
  const { name, bones } = part
  const text = serializePart(part)
  // Also when it is cached: a mesh that does not load yet is built again from the staged text.
  await steps.stage(stageChunkScripts(index, text)).catch(failAs(`Staging ${name} failed`))
  const script = (cachedId?: string) => buildPartScript(index + 1, part, cachedId)
  const mesh = partHash(text, bones)
  const answer = await steps.upload(mesh, script, partAnswer).catch(failAs(`Building ${name} failed`))
  return { ...answer, mesh }
}

/** Stages the clip and returns the step that builds it. A clip that cannot be built does not fail the import. */
async function stageClip(steps: Steps, clip: BlenderClip, index: number, bones: BlenderBone[]) {
  const { name, length } = clip
  const hash = clipHash(clip, bones, steps.owner)
  const cacheKey = `anim:${hash}`
  if (!steps.isUploaded(cacheKey)) {
    await steps.stage(stageClipChunkScripts(index, clip)).catch(failAs(`Staging animation ${name} failed`))
  }
  return (): Promise<ClipOutcome> =>
    steps
      .upload(cacheKey, (cachedId) => buildAnimationScript(index, clip, bones, hash, cachedId), clipAnswer)
      .then(
        (answer) => ({ ok: true, ...answer, name, length }),
        (cause) => ({ ...refuse(errorMessage(cause)), name }),
      )
}

async function inOrder<Item, Result>(items: Item[], step: (item: Item, index: number) => Promise<Result>) {
  const results: Result[] = []
  for (const [index, item] of items.entries()) results.push(await step(item, index))
  return results
}

/** The parts and images as the place has them: a renewed part keeps what is saved of it while Blender has not changed it. */
function inPlace(
  model: BlenderExport,
  placement: PlacementAnswer,
  parts: PartAnswer[],
  images: Named<UploadAnswer>[],
): Pick<ImportedModel, 'parts' | 'images'> {
  const unsaved = new Set(
    model.parts.flatMap(({ maps = {} }, index) =>
      placement.parts[index]?.hasUnsavedImages ? Object.values(maps) : [],
    ),
  )
  const keys = Object.keys(model.images ?? {})
  return {
    parts: placement.parts.map((part, index) => ({
      ...parts[index],
      ...part,
      persisted: part.assetId !== undefined || (parts[index]?.persisted ?? false),
    })),
    images: images.map((image, index) => ({ ...image, persisted: image.persisted || !unsaved.has(keys[index] ?? '') })),
  }
}

/** Builds an export in Studio as one Model. */
export const importModel = (target: ImportTarget, model: BlenderExport, where: Omit<Placement, 'parts' | 'isRigged'>) =>
  withStaging(target, 'import', async (steps): Promise<ImportedModel> => {
    const bones = model.parts.find((part) => part.bones)?.bones
    const textures = Object.entries(model.images ?? {})
    const images = await inOrder(textures, ([key, image]) => sendTexture(steps, key, image, where.name))
    const parts = await inOrder(model.parts, (part, index) => sendPart(steps, part, index))
    const clipBuilds = bones
      ? await inOrder(model.animations ?? [], (clip, at) => stageClip(steps, clip, at, bones))
      : []
    // The placement changes the earlier import, so nothing after it may fail this one.
    const placed = model.parts.map((part, index) => ({ ...part, mesh: parts[index]?.mesh ?? '' }))
    const placement = await steps
      .build(placeScript({ ...where, parts: placed, isRigged: bones !== undefined }), placementAnswer)
      .catch((cause) =>
        cause instanceof BuilderRefusal ? Promise.reject(cause) : failAs('Placing the model failed')(cause),
      )
    const clips = await inOrder(clipBuilds, (buildClip) => buildClip())
    return { placement, ...inPlace(model, placement, parts, images), clips, bones: bones?.length }
  })

/** Uploads one image as an asset of its own. */
export const uploadImage = (target: ImportTarget, image: BlenderImage, assetName: string) =>
  withStaging(target, 'upload', (steps) => {
    const failure = { staging: 'Staging the image failed', building: 'Uploading the image failed' }
    return sendImage(steps, { key: imageKey(image), image, assetName }, failure)
  })
