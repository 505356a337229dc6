import { expect, test } from 'vitest'
import type { Turn } from '../stand-ins/model/model.ts'
import type { Orvane } from './launch.ts'
import { button, launchForTest, say } from './test-steps.ts'

const propose = (title: string): Turn => ({
  calls: [
    {
      name: 'mcp__orvane_plan__propose_plan',
      input: {
        plan_summary: title,
        plan_description: 'In two steps',
        plan_body: `# ${title}`,
        plan_steps: ['Safe', 'Door'],
      },
    },
  ],
})
const lastMessage = ({ model }: Orvane) => JSON.stringify(model.requests.at(-1)?.messages.at(-1))

test('a plan that nobody asked for can be discarded, and the chat goes on without plan mode, also after a restart', async () => {
  const orvane = await launchForTest()
  const { page, model, studio, dataFolder } = orvane
  await page.getByRole('textbox', { name: 'Message' }).press('ControlOrMeta+Shift+M')
  model.script([{ calls: [{ name: 'mcp__orvane__enter_plan_mode', input: {} }] }, propose('Bank'), { text: 'Built.' }])
  const bank = say(orvane, 'I want a bank')
  await page.getByRole('button', { name: /^Build/ }).click()
  await bank

  model.script([propose('Shop'), { text: 'No shop, then.' }])
  const shop = say(orvane, 'Could there be a shop?')
  await page.getByRole('button', { name: /^Discard/ }).click()
  await shop

  const code = 'workspace:SetAttribute("Lamp", true)'
  model.script([{ calls: [{ name: 'mcp__orvane__execute_luau', input: { code } }] }, { text: 'It is lit.' }])
  await say(orvane, 'Light the lamp')
  expect(await studio.run('return workspace:GetAttribute("Lamp")')).toBe('true')
  await orvane.quit()

  const later = await launchForTest({ dataFolder })
  await button(later.page, 'I want a bank').click()
  await later.page.getByRole('log').getByText('It is lit.').waitFor()
  await say(later, 'Is the bank open?')
  expect(lastMessage(later)).toContain('Plan mode is off now')
  expect(lastMessage(later)).not.toContain('without planning')
})
