/*
 * Supplies the Luau sources of the built-in scenarios and one prepared change to the ore dropper.
 * The dropper's source serves both as the script that the tycoon scenario creates and as the old
 * side of that change, whose new side is derived from the edits.
 */
import { type ReviewedChange, sourceReader, withEdits } from '../sources.ts'

const read = sourceReader(import.meta.glob<string>('./sources/*', { query: '?raw', import: 'default', eager: true }))

export const TYCOON_BUILD_CODE = read('build-tycoon.luau')
export const ORE_DROPPER = read('ore-dropper.luau')
export const ORE_COLLECTOR = read('ore-collector.luau')
export const CASH_UI = read('cash-ui.luau')
export const PRICE_TYPE_CHECK = read('check-price-type.luau')
export const PURCHASE_CHECK = read('check-purchase.luau')
export const DROP_RATE_CHECK = read('check-drop-rate.luau')

export const DROPPER_PATH = 'game.ServerScriptService.OreDropper'

/**
 * The first edit keeps the value object, and the second reads its Value at the moment of waiting.
 * Reading the number in the first line would miss later upgrades.
 */
const DROPPER_EDITS = [
  {
    old_string: 'local DROP_INTERVAL = 2',
    new_string: 'local dropRate = game:GetService("ReplicatedStorage").DropRate',
  },
  { old_string: 'task.wait(DROP_INTERVAL)', new_string: 'task.wait(dropRate.Value)' },
]

/**
 * The counts are typed by hand: two edits that replace one line each. They need updating along
 * with the edits.
 */
export const DROPPER_CHANGE: ReviewedChange = {
  targetFile: DROPPER_PATH,
  edits: DROPPER_EDITS,
  oldSource: ORE_DROPPER,
  newSource: withEdits(ORE_DROPPER, DROPPER_EDITS),
  added: 2,
  removed: 2,
}
