/*
 * Two scripted replies about gun assets. `listGuns` only writes text that names assets by id,
 * while `pickGun` opens a choice, waits for the answer and reports the chosen card. Both take
 * names and creators from `realCard`, so text and cards agree.
 */
import { STUDIO_TOOL_NAMES as tools } from '../../../shared/tool-names.ts'
import { realCard } from '../samples.ts'
import type { Stage } from './stage.ts'

const PISTOL = 8640678553
const LASER = 6880366374
const GUN_PACK = 17816099816
const GUNS = [PISTOL, LASER, GUN_PACK, 10648330247, 6440099384, 1686099035]

const PICK_DELAY_MS = 25_000
const ASSET_TURN = { input: 2000, output: 60, dollars: 0.001 }

/** Names assets in its text, which the page shows as cards. */
export async function listGuns({ at, begin, say, end }: Stage) {
  const lines = GUNS.map((id) => {
    const { name, creator } = realCard(id)
    return `- **${id === PISTOL ? 'Working Pistol' : name}** by ${creator} — \`${id}\``
  })
  const text = `The best guns I found:\n\n${lines.join('\n')}\n\nShall I insert one of them for you?`
  await at(300)
  begin()
  // The same text goes to `say` and, as `finalText`, to `end`.
  say(text)
  end({ ...ASSET_TURN, turns: 1, durationMs: 900, usedTools: false, finalText: text })
}

/** Lets the user choose, and takes the recommended one when nobody does. */
export async function pickGun({ runId, run, at, wait, begin, call, result, say, end }: Stage) {
  const toolUseId = `mock-call-${runId}-pick`
  const toolName = tools.pickAsset
  const prompt = 'A gun for the player'
  const recommended = realCard(PISTOL, { note: 'Fires out of the box', recommended: true })
  const candidates = [recommended, ...[LASER, GUN_PACK, 138533090376585].map((id) => realCard(id))]

  await at(400)
  begin()
  call(toolUseId, toolName, { prompt })
  // The run stands still here until the choice is settled. The deadline is taken from the clock at
  // this moment, 25 seconds ahead, and `delayMs` gives the same span.
  const { answers } = await run.ask(toolUseId, {
    kind: 'asset-pick',
    toolName,
    prompt,
    candidates,
    recommendedAssetId: PISTOL,
    autoPickAt: Date.now() + PICK_DELAY_MS,
    delayMs: PICK_DELAY_MS,
  })
  // No answer, or one without a selection, gives undefined. That matches no card, so the
  // recommended one is taken. Ids are compared as strings because the answer holds option ids.
  const mockPickedAssetId = answers?.[0]?.selectedOptionIds[0]
  const { assetId, name, creator } =
    candidates.find((card) => String(card.assetId) === mockPickedAssetId) ?? recommended
  result(toolUseId, `Chose asset ${assetId} "${name}".`)
  await wait(300)
  say(`Inserting "${name}" by ${creator} into ReplicatedStorage first, then testing.`)
  end({ ...ASSET_TURN, turns: 2, durationMs: 1500 })
}
