import { STUDIO_TOOL_NAMES as tools } from '../../../shared/tool-names.ts'
import type { Stage } from './stage.ts'

/** Models, textures and imports a barricade. */
export async function buildSandbags({ runId, at, begin, think, say, call, result, show, end }: Stage) {
  await at(400)
  begin()
  await at(800)
  think('I should model a sandbag barricade, give it a worn texture and place it at the east gate.', 1600)
  await at(1400)
  call(`${runId}-i1`, tools.inspect, { path: 'Workspace.Map.EastGate' })
  await at(2400)
  result(`${runId}-i1`, 'Model with 6 children.')
  await at(2800)
  call(`${runId}-b1`, tools.blenderRunPython, { description: 'Generate a sandbag barricade mesh' })
  await at(4800)
  result(`${runId}-b1`, 'Created sandbag_barricade.glb (1424 verts).')
  await at(5100)
  show('film-sandbag-clay', 'Barricade, clay')
  await at(7600)
  call(`${runId}-t1`, tools.generateTexture, {
    prompt: 'Worn canvas sandbags, dusty olive',
    target: 'sandbag_barricade',
  })
  await at(9600)
  result(`${runId}-t1`, 'Textured sandbag_barricade.')
  await at(9900)
  show('film-sandbag-textures', 'Barricade textures')
  await at(12_400)
  call(`${runId}-p1`, tools.blenderImport, { file: 'sandbag_barricade.glb', parent: 'Workspace.Map.EastGate' })
  await at(14_400)
  result(`${runId}-p1`, 'Inserted sandbag barricade at Workspace.Map.EastGate.')
  await at(14_700)
  show('film-sandbag-placed', 'Barricade at the east gate')
  await at(17_400)
  say('The barricade is modelled, textured and standing at the east gate.')
  await at(19_200)
  end({ input: 2100, output: 160, dollars: 0.0024, turns: 3 })
}
