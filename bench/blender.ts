// What the Blender tools add to a bare call, and how export and import grow with the size of a mesh.
import { postToAdapter } from '../src/main/blender/adapter-http.ts'
import { blenderPath, openBlender } from '../src/main/blender/blender-fixture.ts'
import type { BlenderExport } from '../src/main/blender/export-format.ts'
import { importModel } from '../src/main/blender/studio-import.ts'
import { openTestPlace } from '../src/main/studio/studio-fixture.ts'
import { blenderTools } from '../src/main/tools/blender/blender-tools.ts'
import { toolContext } from '../src/main/tools/tool-fixture.ts'
import { createToolbox } from '../src/main/tools/toolbox.ts'
import { createQueue } from '../src/shared/queue.ts'
import { compare } from './compare.ts'

// Has to come before openBlender. Without a Blender the benchmark ends here as a success, not as
// an error.
if (!blenderPath) {
  console.log('No Blender found.')
  process.exit()
}

const { session, outputDir, build, close } = openBlender()
const place = await openTestPlace()
/**
 * The tools and the direct imports work with the same folder, cache and queue.
 */
const shared = { outputDir, uploadCache: new Map<string, string>(), stagingQueue: createQueue() }

/**
 * Returns the mean time of one repeat. The repeats run one after another: ten that take 30 ms
 * together give 3 ms.
 */
async function time(work: () => unknown, repeats = 1): Promise<number> {
  const start = performance.now()
  for (let count = 0; count < repeats; count += 1) await work()
  return (performance.now() - start) / repeats
}

/**
 * A refused export throws, so that a quick failure is not counted as a quick export. Only after
 * that check is the reply taken for an export.
 */
async function exportSphere(name: string): Promise<BlenderExport> {
  const reply = await session.request('/export', { objects: [name] })
  if (!reply.ok) throw new Error(reply.error)
  return reply as unknown as BlenderExport
}

async function importSphere(model: BlenderExport) {
  // Emptied before each import, so that no round starts with what an earlier one has put there.
  shared.uploadCache.clear()
  const target = {
    ...shared,
    signal: new AbortController().signal,
    ensureEditMode: async () => '',
    // Goes straight to the client of the test place, and to its Edit data model, without the
    // agent's tools in between.
    runLuau: (code: string) => place.client.call('execute_luau', { code, datamodel_type: 'Edit' }),
  }
  const imported = await importModel(target, model, { name: 'Ball', parentPath: 'Workspace', scale: 1 })
  if (!imported.ok) throw new Error(imported.error)
}

try {
  // A sphere has 2 × segments × (rings − 1) triangles: 2 × 40 × 25 = 2,000 for the small one and 2
  // × 100 × 100 = 20,000 for the large one.
  await build('sphere("Small", 1, segments=40, rings=26)\nsphere("Large", 1, segments=100, rings=101)')
  // The bare call below needs this port, so the session starts before anything is measured.
  const { port = 0 } = await session.start()
  const toolbox = createToolbox(place.client, toolContext(place.client), {})
  const { blender_run_python } = blenderTools(toolbox, { ...shared, service: session })
  const code = 'result = 1'
  const { signal } = new AbortController()
  // Each of the 30 samples is the mean of ten calls, because a single small call is too short to
  // time steadily.
  await compare(
    'A small blender_run_python against the bare HTTP call',
    { rounds: 30, aim: 1.2 },
    () => time(() => blender_run_python?.run({ code }, signal), 10),
    () => time(() => postToAdapter({ port, token: session.token }, '/run', { code }), 10),
  )

  // Ten times the triangles are eleven times the text, because their indices are a digit longer.
  await compare(
    'Export of 20,000 against 2,000 triangles',
    { rounds: 5, aim: 12 },
    () => time(() => exportSphere('Large')),
    () => time(() => exportSphere('Small')),
  )
  // Exported once beforehand, so that the comparison below times the import alone.
  const [small, large] = [await exportSphere('Small'), await exportSphere('Large')]
  // The large mesh stands in the place of ours and the small one in that of bare. The ratio is
  // therefore the growth: about 10 if the time follows the number of triangles, more if it grows
  // faster.
  await compare(
    'Import of 20,000 against 2,000 triangles',
    { rounds: 5, aim: 12 },
    () => time(() => importSphere(large)),
    () => time(() => importSphere(small)),
  )
} finally {
  await Promise.all([close(), place.close()])
}
