/*
 * Builds four tools that let a model run Python in Blender, render the scene, and move meshes or
 * images from Blender into Studio. Requests to Blender go through one helper that turns a rejected
 * request into a refused reply, so each tool tests the reply's `ok` rather than catching. Import
 * and upload first export from Blender, then hand the reply to the Studio side, and stop with an
 * error result if either half fails. The tools of one group share a flag telling whether the chat
 * already has a current picture, which decides if an import renders one itself.
 */
import { z } from 'zod'
import { errorMessage, refuse } from '../../../shared/outcome.ts'
import type { BlenderReply } from '../../blender/adapter-http.ts'
import type { BlenderExport, BlenderImage } from '../../blender/export-format.ts'
import type { BlenderContext, BlenderService } from '../../blender/runtime.ts'
import { type ImportTarget, importModel, uploadImage } from '../../blender/studio-import.ts'
import { fromGame } from '../../studio/paths.ts'
import { type ToolGroup, tool } from '../tool.ts'
import { errorResult, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import {
  IMPORT_DESCRIPTION,
  runPythonDescription,
  SCREENSHOT_DESCRIPTION,
  UPLOAD_IMAGE_DESCRIPTION,
} from './descriptions.ts'
import { formatFailure, formatImportResult, formatRunResult, formatUploadResult } from './result-texts.ts'

/**
 * `signal` is left out because it belongs to one tool call, while these dependencies last as long
 * as the tool group. The import and upload tools add their own call's signal when they spread
 * `deps`.
 */
interface BlenderToolDeps extends Omit<ImportTarget, 'signal'> {
  blender: BlenderService
  outputDir: string
  /** Puts a base64 PNG into the chat. */
  showPreview?(label: string, png: string): Promise<void>
}

const NO_IMAGE = 'Blender returned no image.'
const NOT_SKINNED = 'Animations were requested but the meshes are not skinned to an armature, so none were exported.'
const NO_CURRENT_ACTION =
  'No animation was exported, since the armature has no current action. List the names of its actions in `animations`.'

const assetName = z.string().min(1).max(80)
const textureEdge = z.int().min(16).max(1024)
const flag = (description: string) => z.boolean().optional().describe(description)

/**
 * The defaults named in these descriptions are not applied by the schema. `scale` gets its default
 * in the tool's `run`; omitted settings such as `fps` or `texture_size` reach the export request
 * as undefined. Changing a description therefore does not change behaviour.
 */
const importInput = {
  name: assetName.describe('Name of the Model to create.'),
  objects: z.array(z.string()).optional().describe('Blender object names; default all visible meshes.'),
  scale: z.number().positive().max(1000).optional().describe('Studs per Blender unit. Default 1.'),
  position: z.array(z.number()).length(3).optional().describe('[x, y, z] studs for the model bottom centre.'),
  rotation_y: z.number().optional().describe('Degrees about the vertical axis.'),
  parent_path: z.string().optional().describe('Studio path, default game.Workspace.'),
  flat_shading: flag('Use face normals (hard edges) instead of smooth ones.'),
  textures: flag('Carry image textures over. Default true.'),
  texture_size: textureEdge.optional().describe('Largest texture edge in pixels. Default 512.'),
  rig: flag('Treat armature-skinned meshes as a rig. Default true.'),
  animations: z
    .union([z.boolean(), z.array(z.string())])
    .optional()
    .describe("Action names to bake and upload, or true for the armature's current action."),
  fps: z.number().min(1).max(120).optional().describe('Animation sample rate; default the scene frame rate.'),
  loop: flag('Mark baked animations as looping.'),
}

/**
 * An empty play note adds nothing, not even a trailing line break.
 */
const withPlayNote = (text: string, playNote: string) => textResult(playNote ? `${text}\n${playNote}` : text)

function buildBlenderTools(deps: BlenderToolDeps): ToolGroup {
  /** The chat shows a picture of the scene as it is now. */
  let previewFresh = false

  /** A failed launch returns an error result like any other failure. */
  const ask = (...request: Parameters<BlenderService['request']>): Promise<BlenderReply> =>
    deps.blender.request(...request).catch((cause) => refuse(errorMessage(cause)))

  // Takes `unknown` so that callers can pass a reply field unchecked: anything but a string is
  // skipped. A failing chat is logged and swallowed, because the picture is an extra and must not
  // turn a finished import or upload into an error. The flag is set only after the chat has
  // accepted the picture.
  async function preview(label: string, png: unknown) {
    if (typeof png !== 'string' || !deps.showPreview) return
    try {
      await deps.showPreview(label, png)
      previewFresh = true
    } catch (cause) {
      console.warn('[blender] preview not shown', { cause })
    }
  }

  return {
    blender_run_python: tool({
      description: runPythonDescription(deps.outputDir),
      input: {
        code: z.string().describe('Python source to run in Blender.'),
        timeout_seconds: z.int().min(1).max(600).optional().describe('Default 120.'),
      },
      async run({ code, timeout_seconds = 120 }, signal) {
        const answer = await ask('/run', { code }, timeout_seconds, signal)
        // Cleared for failed scripts too, since a script can change the scene before it raises an
        // error.
        previewFresh = false
        return { ...textResult(formatRunResult(answer)), ...(!answer.ok && { isError: true }) }
      },
    }),

    blender_screenshot: tool({
      description: SCREENSHOT_DESCRIPTION,
      input: {
        views: z
          .array(z.enum(['iso', 'front', 'back', 'left', 'right', 'top']))
          .min(1)
          .max(4)
          .optional(),
        size: z.int().min(128).max(1024).optional().describe('Pixels per view, default 512.'),
        objects: z.array(z.string()).optional().describe('Only these object names; default every visible mesh.'),
      },
      async run({ views = ['iso'], size = 512, objects }) {
        const answer = await ask('/screenshot', { views, size, objects }, 120)
        const png = answer.png_base64
        if (!answer.ok || typeof png !== 'string') return errorResult(formatFailure(answer, NO_IMAGE))
        // The label is the object's name when exactly one was asked for: `['Cube']` gives "Cube",
        // while two names or none give "Blender preview".
        await preview((objects?.length === 1 && objects[0]) || 'Blender preview', png)
        return {
          content: [
            { type: 'image', data: png, mimeType: 'image/png' },
            { type: 'text', text: `Blender render, views: ${views.join(', ')}.` },
          ],
        }
      },
    }),

    blender_import: tool({
      description: IMPORT_DESCRIPTION,
      input: importInput,
      async run({ name, position, rotation_y, parent_path, scale = 1, animations, ...settings }, signal) {
        // `settings` holds only what the export needs; name, position, rotation and parent stay
        // behind for the Studio step, and `scale` goes to both. `false` for animations becomes
        // undefined, but an empty list is truthy and is sent as it is.
        const answer = await ask('/export', { ...settings, scale, animations: animations || undefined }, 180)
        if (!answer.ok) return errorResult(formatFailure(answer, 'Blender export failed.'))
        const exported = answer as BlenderReply & BlenderExport
        // `||` makes an empty path fall back to Workspace as well as a missing one.
        const where = { name, position, rotationY: rotation_y, scale, parentPath: fromGame(parent_path || 'Workspace') }
        const imported = await importModel({ ...deps, signal }, exported, where)
        if (!imported.ok) return errorResult(imported.error)

        // After a Python run the chat picture is out of date, so the import renders the objects it
        // was given; after a screenshot that was shown, this is skipped. A failed render leaves no
        // PNG string, `preview` ignores it, and the import still reports success.
        if (!previewFresh && !signal.aborted) {
          const shot = await ask('/screenshot', { views: ['iso'], size: 640, objects: settings.objects }, 60)
          await preview(name, shot.png_base64)
        }
        // `true` and `['Walk']` ask for clips; `false`, `[]` and an omitted value do not, so they
        // cause no warning below.
        const wantsClips = Array.isArray(animations) ? animations.length > 0 : animations
        // Copied so that adding a warning leaves the export reply unchanged.
        const warnings = [...exported.warnings]
        // With no clips, the bone count tells the reasons apart: zero bones means the meshes were
        // not skinned, otherwise the armature is there but gave no action.
        if (wantsClips && imported.clips.length === 0) warnings.push(imported.bones ? NO_CURRENT_ACTION : NOT_SKINNED)
        return withPlayNote(formatImportResult(imported, exported.triangles, warnings), imported.playNote)
      },
    }),

    blender_upload_image: tool({
      description: UPLOAD_IMAGE_DESCRIPTION,
      input: {
        image: z.string().min(1).describe('Name of the image in Blender (bpy.data.images).'),
        name: assetName.optional().describe('Asset name; defaults to the image name.'),
        size: textureEdge.optional().describe('Largest edge in pixels. Default 1024.'),
      },
      async run({ image, name = image, size = 1024 }, signal) {
        // `image` is the name to look up in Blender, while `name` is used for the uploaded asset
        // and the chat label.
        const answer = await ask('/image', { name: image, size, channels: 4 }, 90)
        if (!answer.ok || typeof answer.b64 !== 'string') return errorResult(formatFailure(answer, NO_IMAGE))
        const pixels = answer as BlenderReply & BlenderImage
        const uploaded = await uploadImage({ ...deps, signal }, pixels, name)
        if (!uploaded.ok) return errorResult(uploaded.error)
        await preview(name, answer.preview_png_base64)
        return withPlayNote(formatUploadResult(image, pixels, uploaded), uploaded.playNote)
      },
    }),
  }
}

/** The Blender tools of a run, connected to its chat and its Studio window. */
export function blenderTools({ studio, context }: Toolbox, { service, ...shared }: BlenderContext): ToolGroup {
  const { chat } = context
  // Without a chat, `showPreview` is undefined and `preview` returns at once, so the tools work
  // the same but show no pictures.
  return buildBlenderTools({
    ...shared,
    blender: service,
    showPreview: chat && ((label, base64) => chat.showScreenshot({ label, image: { base64, mimeType: 'image/png' } })),
    // The note is taken after the switch to edit mode has finished, so that it can cover a play
    // session stopped by this very call.
    async ensureEditMode() {
      await studio.ensureEditMode()
      return studio.takePlayStoppedNote()
    },
    // Runs in the Edit data model, matching the mode that `ensureEditMode` establishes.
    runLuau: (code) => studio.call('execute_luau', { code, datamodel_type: 'Edit' }),
  })
}
