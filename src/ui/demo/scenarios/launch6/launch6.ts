/*
 * Plays a film of a boss arena being built, as a series of scenes that send events to the harness
 * and wait between them. On the first run the scenes follow one another, each awaited, and the
 * plan has to be approved before the building starts. The scenes tell an outside recorder when a
 * stretch on camera starts and ends, and mark moments within it. Long waits happen between
 * stretches and shrink to at most 200 ms when no recorder is present. A module-level counter sends
 * later runs to a short follow-up.
 */
import { STUDIO_TOOL_NAMES } from '../../../../shared/tool-names.ts'
import { DEMO_PLAYER } from '../../address.ts'
import { BOSS_FIGHT_TOPIC, MOOD_TOPIC } from '../../memory.ts'
import { checklistAt } from '../../scripts/stage.ts'
import type { DemoHarness } from '../harness.ts'
import { film, off } from '../recorder.ts'
import { creationOf, type NewScript } from '../sources.ts'
import { applyChange, inEdit, reviewChange, reviewPlan, showChecklist, stream, thoughtDeltas, tool } from '../steps.ts'
import * as code from './code.ts'
import { CHECKLIST, NEXT_STEPS, PLAN, RESULTS, TERRAIN_REFERENCE_URL, TEXTS } from './content.ts'
import { buildInParallel } from './subagents.ts'

/**
 * Shared by the scene that creates the script and the one that edits it, so that the fix lands on
 * the script the viewer saw.
 */
const CONTROLLER_PATH = 'game.ServerScriptService.BossController'
const CHUNK_MS = 40

/** Counts the runs since the page was loaded. The first plays the film, every later one its follow-up. */
let turn = 0

const checklist = (step: number) => checklistAt(CHECKLIST, step)
/**
 * Steps 0 to 5 go through here; sumUp sends the finished list itself as a bare event.
 */
const setChecklist = (harness: DemoHarness, step: number) => showChecklist(harness, checklist(step), 120)

/**
 * Turns a whole source text into a creation and applies it without asking. The boss controller
 * takes another route, through reviewChange, because the film shows its approval.
 */
const createScript = (
  harness: DemoHarness,
  targetFile: string,
  className: NewScript['className'],
  source: string,
  resultMs: number,
) => applyChange(harness, creationOf({ targetFile, className, source }), resultMs, 160)

/** Shows one of the pictures in `public/__film/` and holds it on screen. */
async function card({ emit, sleep }: DemoHarness, label: string, picture: string, holdMs: number, mark?: string) {
  // The picture name becomes part of the id: titan-wire is sent as film-titan-wire, so the name
  // has to match a picture in that folder.
  emit({ type: 'ui-screenshot', label, screenshotId: `film-${picture}`, mimeType: 'image/jpeg' })
  // The mark is set after the event and before the hold, so it falls at the start of the time the
  // picture is shown.
  if (mark) film.mark(mark)
  await sleep(holdMs)
}

/**
 * The stretch has to end before the wait begins, or the recorder would film the wait. With a
 * recorder whose scale is 0.1, a wait of 74,000 ms takes 7,400 ms; with no scale set it takes the
 * full time, and without a recorder 200 ms.
 */
function endScene(harness: DemoHarness, offCameraMs: number) {
  film.end()
  return off(harness, offCameraMs)
}

/** The film of a whole build: a plan, subagents, a 3D model, a reviewed script, a playtest and its fix. */
export async function runLaunch6(harness: DemoHarness) {
  // The counter goes up before the comparison: the first run makes it 1 and plays the film, the
  // second makes it 2 and plays the follow-up.
  if (++turn > 1) return followUp(harness)
  const planToolUseId = harness.nextToolUseId()
  await think(harness)
  await readPlace(harness)
  // A refused plan leaves the stretch that plan opened still running, so it is closed here. Taking
  // the counter back from 1 to 0 lets the next run play the film from its start instead of a
  // follow-up to an arena that was not built.
  if (!(await plan(harness, planToolUseId))) {
    film.end()
    turn--
    return
  }
  await buildInParallel(harness)
  await dressArena(harness)
  await modelTitan(harness)
  await generateMaterials(harness)
  await buildHealthBar(harness)
  await writeController(harness)
  await playAndFix(harness)
  await remember(harness)
  await sumUp(harness)
}

async function think(harness: DemoHarness) {
  const { emit, sleep } = harness
  await sleep(420)
  emit({ type: 'thinking-start' })
  const startedAt = Date.now()
  for (const [index, text] of thoughtDeltas(TEXTS.thought).entries()) {
    emit({ type: 'thinking-delta', text })
    await sleep(70)
    // Set after the fourth delta, since the index counts from 0. A thought of fewer than four
    // deltas would set no mark.
    if (index === 3) film.mark('thinkingStarts')
  }
  await sleep(300)
  await endScene(harness, 3500)
  // The duration is the time really elapsed, including the wait off camera just before, plus 3,200
  // ms. It therefore varies with the recorder's scale.
  emit({ type: 'thinking', text: TEXTS.thought, durationMs: Date.now() - startedAt + 3200 })
  await off(harness, 38_000)
}

async function readPlace(harness: DemoHarness) {
  // Plan mode is switched on half a second before the camera starts, so the stretch opens with the
  // mode already set.
  harness.setPlanMode(true)
  await harness.sleep(500)
  film.start()
  await tool(harness, 'memory_read', { name: MOOD_TOPIC.name }, 520, MOOD_TOPIC.body, 120)
  const manifest = 'Workspace (Baseplate, SpawnLocation), Lighting, ServerScriptService (empty), StarterGui (empty).'
  await tool(harness, 'project_manifest', {}, 520, manifest, 120)
  const tree = 'Workspace: Baseplate, SpawnLocation, Camera, Terrain'
  await tool(harness, 'game_tree', { path: 'Workspace' }, 460, tree, 120)
  const page = { url: TERRAIN_REFERENCE_URL, query: 'FillBall' }
  await tool(harness, 'docs_read', page, 560, 'Terrain:FillBall(center, radius, material)', 120)
  film.mark('referenceRow')
  const mechanic = { query: 'boss fight phases and attack telegraphs' }
  await tool(harness, 'mechanic_reference', mechanic, 900, RESULTS.reference, 650)
  await endScene(harness, 74_000)
}

async function plan(harness: DemoHarness, toolUseId: string) {
  const { emit, sleep } = harness
  // The same id goes to this event and to reviewPlan, which ties the pending call to the card that
  // follows. The call is already pending when the camera starts.
  emit({ type: 'tool-input-start', name: STUDIO_TOOL_NAMES.proposePlan, toolUseId })
  await sleep(400)
  film.start()
  await sleep(1000)
  film.mark('planCardAppears')
  // Returning here skips film.end, which the caller makes up for.
  if (!(await reviewPlan(harness, PLAN, toolUseId))) return false
  film.mark('planApproved')
  await sleep(500)
  await stream(harness, TEXTS.approved, CHUNK_MS)
  await setChecklist(harness, 0)
  await sleep(300)
  film.end()
  return true
}

async function dressArena(harness: DemoHarness) {
  // Runs one piece of Luau as a tool step with its description. The short default pause makes the
  // rows follow quickly; the last call asks for 500 ms so that its count can be read.
  const execute = (description: string, source: string, resultMs: number, preview: string, pauseAfterMs = 60) =>
    tool(harness, 'execute_luau', inEdit(description, source), resultMs, preview, pauseAfterMs)

  await stream(harness, TEXTS.subagentsDone, CHUNK_MS)
  await setChecklist(harness, 1)
  await execute('Setting dark fog and ember lighting', code.LIGHTING_CODE, 600, 'Lighting set')
  await execute('Adding ember particles and a lava glow', code.EMBERS_CODE, 700, 'Embers and glow added')
  // The two steps above run before the camera starts, yet at their full length, because they do
  // not wait through off.
  film.start()
  await execute('Placing broken pillars around the rim', code.PILLARS_CODE, 700, 'Placed 14 pillars')
  film.mark('pillarsRow')
  await execute('Adding bloom and a warm color grade', code.POST_CODE, 650, 'Post effects set')
  await createScript(harness, 'game.ServerScriptService.ArenaLava', 'Script', code.ARENA_LAVA, 600)
  await tool(harness, 'get_studio_state', {}, 400, 'Edit mode, 1 studio open', 60)
  await execute('Counting parts in the arena', code.PART_COUNT_CODE, 520, '1184', 500)
  await endScene(harness, 41_000)
}

async function modelTitan(harness: DemoHarness) {
  const python = (source: string, resultMs: number, preview: string) =>
    tool(harness, 'blender_run_python', { code: source }, resultMs, preview, 120)
  // No pause follows a render, so that its picture, sent by card right after, appears at once.
  const render = (object: string) =>
    tool(harness, 'blender_screenshot', { objects: [object] }, 650, 'Rendered 1 view', 0)

  await setChecklist(harness, 2)
  await stream(harness, TEXTS.model, CHUNK_MS)
  film.start()
  await python(code.BLENDER_BLOCKOUT, 1300, 'Created Torso, Chest, Head, Arm-1, Arm1, Leg-1, Leg1')
  await render('Torso')
  await card(harness, 'Magma Titan, wireframe', 'titan-wire', 750, 'wireCard')
  // The count of 11,420 comes back in the paint and import results, so the three have to change
  // together.
  await python(code.BLENDER_DETAIL, 1400, 'Joined 9 objects into MagmaTitan, 11,420 triangles')
  await render('MagmaTitan')
  await card(harness, 'Magma Titan, clay', 'titan-clay', 750, 'clayCard')
  await python(code.BLENDER_PAINT, 1100, '11420 faces')
  const imported = 'Imported Magma Titan into Workspace.Arena (1 MeshPart, 11,420 triangles)'
  await tool(harness, 'blender_import', { name: 'Magma Titan' }, 1500, imported, 0)
  await card(harness, 'Magma Titan, in Studio', 'titan-final', 900, 'finalCard')
  await endScene(harness, 96_000)
}

async function generateMaterials(harness: DemoHarness) {
  // The id serves as input and in the result text, which keeps the two from drifting apart.
  const material = (id: string, prompt: string) =>
    tool(harness, 'generate_material', { material_id: id, prompt }, 700, `Generated MaterialVariant ${id}`, 80)

  await stream(harness, TEXTS.materials, CHUNK_MS)
  film.start()
  await material('Basalt', 'dark cooled lava rock with fine pits')
  await material('CrackedLava', 'black rock with glowing orange cracks')
  await material('Slate', 'obsidian glass, near black with blue sheen')
  const texture = { instance_path: 'Workspace.Arena.MagmaTitan', prompt: 'hot ember rock with orange speckle' }
  await tool(harness, 'generate_texture', texture, 900, `Re-textured ${texture.instance_path}`, 80)
  // One name is used for the upload, its result and the picture's label.
  const name = 'Titan and arena tiles'
  await tool(harness, 'blender_upload_image', { name }, 1000, `Uploaded ${name} (4 images)`, 0)
  await card(harness, name, 'tiles', 300, 'tilesCard')
  const apply = inEdit('Applying the materials to the crater and the Titan', code.MATERIALS_CODE)
  await tool(harness, 'execute_luau', apply, 600, 'Applied 4 materials', 700)
  await endScene(harness, 48_000)
}

async function buildHealthBar(harness: DemoHarness) {
  await setChecklist(harness, 4)
  film.start()
  await tool(harness, 'find_icons', { query: 'heart' }, 600, RESULTS.heartIcon, 60)
  film.mark('iconRow')
  await tool(harness, 'find_icons', { query: 'shield' }, 520, RESULTS.shieldIcon, 60)
  const style = inEdit('Styling the boss health bar with phase markers and icons', code.HUD_STYLE_CODE)
  await tool(harness, 'execute_luau', style, 900, 'Boss health bar built', 60)
  await createScript(harness, 'game.StarterGui.BossHud.HudClient', 'LocalScript', code.HUD_CLIENT, 650)
  const shieldPath = 'game.StarterPlayer.StarterPlayerScripts.PlayerShield'
  await createScript(harness, shieldPath, 'LocalScript', code.PLAYER_SHIELD, 600)
  const layout = 'BossHud: no overlaps, all elements on screen at 1920x1080 and 390x844'
  await tool(harness, 'ui_layout_check', {}, 700, layout, 0)
  const label = 'Boss health bar'
  await tool(harness, 'share_ui_screenshot', { label }, 400, 'Shared', 0)
  await card(harness, label, 'hud', 900, 'hudCard')
  await endScene(harness, 52_000)
}

async function writeController(harness: DemoHarness) {
  await setChecklist(harness, 3)
  await stream(harness, TEXTS.controller, CHUNK_MS)
  // One id joins the pending call, shown for 900 ms on camera, to the review that opens after it.
  const toolUseId = harness.nextToolUseId()
  harness.emit({ type: 'tool-input-start', name: STUDIO_TOOL_NAMES.editScript, toolUseId })
  film.start()
  await harness.sleep(900)
  film.mark('diffOpens')
  const controller = creationOf({ targetFile: CONTROLLER_PATH, className: 'Script', source: code.BOSS_CONTROLLER })
  // The mark is set from the callback, at the moment of the answer, since the awaited call goes on
  // to the result afterwards.
  await reviewChange(harness, controller, { toolUseId, resultMs: 650, onAnswer: () => film.mark('approved') })
  await harness.sleep(700)
  await endScene(harness, 24_000)
}

async function playAndFix(harness: DemoHarness) {
  await setChecklist(harness, 5)
  film.start()
  await tool(harness, 'start_stop_play', { is_start: true }, 1100, 'Game Started', 100)
  const button = { instance_path: `Players.${DEMO_PLAYER}.PlayerGui.BossHud.ShieldButton` }
  await tool(harness, 'click_gui', button, 700, 'Clicked ShieldButton', 100)
  film.mark('clickRow')
  const label = 'Shield up, fireball incoming'
  await tool(harness, 'share_ui_screenshot', { label }, 500, 'Shared', 0)
  await card(harness, label, 'play-shield', 500)
  await tool(harness, 'get_console_output', {}, 500, RESULTS.console, 100)
  // Play mode ends before the diagnosis and the edit, so the script is changed in edit mode.
  await tool(harness, 'start_stop_play', { is_start: false }, 600, 'Game Stopped', 200)

  film.mark('bugFound')
  await stream(harness, TEXTS.diagnosis, 38, 3)
  await harness.sleep(250)
  const edits = [{ old_string: code.SHIELD_FIX_OLD, new_string: code.SHIELD_FIX_NEW }]
  // The counts are written by hand and must fit the edit: the new string is the old one plus three
  // lines, hence 3 and 0.
  await applyChange(harness, { targetFile: CONTROLLER_PATH, edits, added: 3, removed: 0 }, 500)
  film.mark('fixApplied')
  await harness.sleep(300)

  const retest = { timeout_seconds: 45, server_code: code.RETEST_SERVER, client_code: code.RETEST_CLIENT }
  await tool(harness, 'playtest', retest, 2800, RESULTS.retest, 500)
  film.mark('retestPasses')
  await harness.sleep(500)
  await endScene(harness, 14_000)
}

async function remember(harness: DemoHarness) {
  // Name and description go in as input, while the body is shown as the result of the call.
  const { name, description, body } = BOSS_FIGHT_TOPIC
  await stream(harness, TEXTS.remember, CHUNK_MS)
  film.start()
  await tool(harness, 'memory_write', { name, description }, 650, body, 0)
  film.mark('memorySaved')
  await harness.sleep(7500)
  await endScene(harness, 9000)
}

async function sumUp(harness: DemoHarness) {
  const { emit, sleep } = harness
  film.start()
  // One past the last index, 5. The list stays through the summary and is cleared before the
  // suggestions.
  emit({ type: 'checklist-set', items: checklist(6) })
  await sleep(400)
  film.mark('summaryStarts')
  await stream(harness, TEXTS.summary, 42, 3)
  emit({ type: 'checklist-cleared' })
  await sleep(300)
  emit({ type: 'suggest-next-steps', tasks: NEXT_STEPS })
  film.mark('suggestionsShown')
}

async function followUp(harness: DemoHarness) {
  const { emit, sleep } = harness
  await sleep(380)
  emit({ type: 'thinking-start' })
  await sleep(350)
  emit({ type: 'thinking', text: TEXTS.followUpThought, durationMs: 700 })
  // The rates rise from each day to the next, as the answer says, and it quotes the first and the
  // last.
  const winRates = 'boss_win_rate, 7 days: 18, 22, 27, 31, 38, 46, 54'
  await tool(harness, 'Read_analytics', { metric: 'boss_win_rate', range: '7d' }, 900, winRates, 0)
  film.mark('analyticsRow')
  await card(harness, 'Players who beat the Titan, last 7 days', 'analytics', 500, 'chartCard')
  await stream(harness, TEXTS.followUpAnswer, CHUNK_MS, 3)
  film.mark('answer')
  await sleep(600)
  film.end()
}
