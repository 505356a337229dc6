/*
 * Follows one change from the message to its undoing: the scripted model reads a script and edits
 * it, the user approves, and undo takes back both the edit and the message. The three scripted
 * turns answer the model's requests in order, and the value in the script's source shows each time
 * whether the place really changed.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchOrvane, type Orvane } from './launch.ts'

const DOOR = 'Workspace.Shop.Door.OpenDoor'

let orvane: Orvane
beforeAll(async () => {
  orvane = await launchOrvane()
})
// The question mark covers a launch that failed and left the variable unset.
afterAll(() => orvane?.kill())

test('a change is asked for, watched, approved and taken back again', async () => {
  const { page, bridge, events, model, studio } = orvane
  // Gives 4 for "OPEN_SECONDS = 4". Without a match the result is NaN, which equals neither 1 nor
  // 4.
  const openSeconds = async () => Number((await studio.source(DOOR))?.match(/OPEN_SECONDS = (\d+)/)?.[1])
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const log = page.getByRole('log', { name: 'Conversation' })
  model.script([
    {
      text: 'I look at how the door opens.',
      calls: [{ name: 'mcp__orvane__script_read', input: { target_file: `game.${DOOR}` } }],
    },
    {
      calls: [
        {
          name: 'mcp__orvane__edit_script',
          input: {
            target_file: `game.${DOOR}`,
            edits: [{ old_string: 'OPEN_SECONDS = 4', new_string: 'OPEN_SECONDS = 1' }],
          },
        },
      ],
    },
    { text: 'The door opens in one second now.' },
  ])

  // Before Studio is found, no message goes out.
  await bridge('connect')
  await button('Send').waitFor()
  await page.keyboard.type('make the door open faster')
  await page.keyboard.press('Enter')
  await log.getByText('make the door open faster').waitFor()
  await log.getByText('OpenDoor').first().waitFor()

  await page.getByRole('button', { name: /^Approve/ }).click()
  await log.getByText('The door opens in one second now.').waitFor()
  expect(await openSeconds()).toBe(1)
  const results = events.filter((event) => event.type === 'tool-result')
  // One result for the read and one for the edit. The flag may be absent, hence the Boolean.
  expect(results.map(({ isError }) => Boolean(isError))).toEqual([false, false])

  await log.getByText('make the door open faster').hover()
  await button('Undo this message and its changes').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Undo' }).click()
  await expect.poll(openSeconds).toBe(4)
  const field = page.getByRole('textbox', { name: 'Message' })
  await expect.poll(() => field.inputValue()).toBe('make the door open faster')
  // The undone message was the first, so the whole log goes with it.
  await expect.poll(() => log.count()).toBe(0)
  await expect.poll(() => field.evaluate((element) => element.matches(':focus'))).toBe(true)
})
