import type { CanUseTool } from '@anthropic-ai/claude-agent-sdk'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { expect, test } from 'vitest'
import type { PlanDocument } from '../../../shared/plans.ts'
import { createPermittedCalls } from './permitted-calls.ts'
import { applyPlanPatches, parseProposePlanInput, parseUpdatePlanInput } from './plan-document.ts'
import { buildPlanToolServer, type PlanStatus } from './plan-tools.ts'

const plan: PlanDocument = {
  planSummary: 'Shop',
  planDescription: 'A shop',
  planBody: 'Use remotes. Use remotes.',
  planSteps: ['one', 'two', 'three'],
}
const proposal = { plan_summary: 'Shop', plan_description: 'A shop', plan_body: '# Shop', plan_steps: ['one', 'two'] }

async function planTools({
  draft,
  known,
  decide,
}: {
  draft?: PlanDocument
  known?: PlanDocument & { status: PlanStatus }
  decide?: CanUseTool
} = {}) {
  let current = draft
  const server = buildPlanToolServer(
    {
      getPlanDraft: () => current,
      getPlanById: (id) => (id === 'known' ? known : undefined),
      onUpdatePlan(patches) {
        if (!current) return { ok: false, error: 'gone' }
        const changed = applyPlanPatches(current, patches)
        if (changed.ok) current = changed.value
        return changed
      },
    },
    decide && createPermittedCalls(decide).guard,
  )
  const client = new Client({ name: 'test', version: '0' })
  const [near, far] = InMemoryTransport.createLinkedPair()
  await Promise.all([server.connect(far), client.connect(near)])
  return {
    client,
    draft: () => current,
    async call(name: string, input: Record<string, unknown>) {
      const { content, isError } = await client.callTool({ name, arguments: input })
      return { text: (content as { text: string }[])[0]?.text, isError: isError === true }
    },
  }
}

test.each([
  [
    { approved: true, feedback: 'x' },
    false,
    'Plan approved by the user. Execute the steps in order:\n1. one\n2. two\n\nPlan body:\n# Shop\nDo not re-propose unless the user asks to change course.',
  ],
  [
    { feedback: ' Cheaper ' },
    false,
    /^User sent feedback before approving the plan \(do not execute yet\):\nCheaper\n\nRevise/,
  ],
  [{}, true, 'Error: Host bug: propose_plan resolved without approved or feedback.'],
  [{ approved: true, plan_description: 'long '.repeat(100) }, false, /^Plan approved/],
  [{ approved: true, plan_steps: ['one', '  '] }, true, 'Error: plan_steps[1] must be a non-empty string'],
])('propose_plan answered with %o', async (answer, isError, text) => {
  const { call } = await planTools()
  const result = await call('propose_plan', { ...proposal, ...answer })
  expect(result.isError).toBe(isError)
  if (typeof text === 'string') expect(result.text).toBe(text)
  else expect(result.text).toMatch(text)
})

test('the model is told how long a teaser may be', async () => {
  const { client } = await planTools()
  const { tools } = await client.listTools()
  expect(tools.map((tool) => tool.name)).toEqual(['propose_plan', 'update_plan', 'read_plan'])
  expect(tools[0]?.inputSchema.properties).toMatchObject({ plan_description: { type: 'string', maxLength: 240 } })
})

test('update_plan changes the draft whole or not at all', async () => {
  const { call, draft } = await planTools({ draft: plan })
  const patches = [
    { op: 'add_step', text: ' four ' },
    { op: 'move_step', from_index: 4, to_index: 1 },
    { op: 'patch_body', old_string: 'remotes', new_string: "$& $'" },
  ]
  expect(await call('update_plan', { patches })).toEqual({ text: 'ok 3 patches', isError: false })
  expect(draft()).toEqual({ ...plan, planBody: "Use $& $'. Use remotes.", planSteps: ['four', 'one', 'two', 'three'] })

  const before = draft()
  const tooFar = [
    { op: 'set_summary', value: 'New' },
    { op: 'remove_step', index: 9 },
  ]
  expect(await call('update_plan', { patches: tooFar })).toEqual({
    text: 'Error: remove_step index 9 out of range',
    isError: true,
  })
  expect(draft()).toEqual(before)
  expect(plan.planSteps).toEqual(['one', 'two', 'three'])

  expect((await (await planTools()).call('update_plan', { patches })).text).toMatch(/^Error: No pending plan draft/)
})

test('every part of a draft can be revised', async () => {
  const { call, draft } = await planTools({ draft: plan })
  const patches = [
    { op: 'set_summary', value: ' Bank ' },
    { op: 'set_description', value: 'd'.repeat(300) },
    { op: 'set_body', value: ' # Vault ' },
    { op: 'patch_body', old_string: '#', new_string: '##' },
    { op: 'update_step', index: 3, text: ' last ' },
    { op: 'remove_step', index: 1 },
    { op: 'move_step', from_index: 1, to_index: 2 },
  ]
  expect(await call('update_plan', { patches })).toEqual({ text: 'ok 7 patches', isError: false })
  expect(draft()).toEqual({
    planSummary: 'Bank',
    planDescription: `${'d'.repeat(239)}…`,
    planBody: '## Vault',
    planSteps: ['last', 'two'],
  })
})

test('read_plan gives a plan back with what became of it', async () => {
  const { call } = await planTools({ known: { ...plan, status: 'discarded' } })
  expect(await call('read_plan', { plan_id: 'known' })).toEqual({
    text: 'Title: Shop\nStatus: discarded\nDescription: A shop\n\nSteps:\n1. one\n2. two\n3. three\n\nBody:\nUse remotes. Use remotes.',
    isError: false,
  })
  expect(await call('read_plan', { plan_id: 'other' })).toEqual({
    text: 'Error: No plan found for id "other" in this chat.',
    isError: true,
  })
})

test.each([
  [{ plan_summary: ' ' }, /^plan_summary/],
  [{ plan_description: 4 }, /^plan_description/],
  [{ plan_body: '' }, /^plan_body/],
  [{ plan_steps: [] }, 'plan_steps must be a non-empty array of strings'],
])('a proposal with %o is refused', (fault, error) => {
  expect(parseProposePlanInput({ ...proposal, ...fault })).toEqual({ ok: false, error: expect.stringMatching(error) })
})

test('a proposal is cut to what the card and the rail hold', () => {
  const parsed = parseProposePlanInput({
    planSummary: ' Shop ',
    planDescription: 'd'.repeat(300),
    planBody: 'b'.repeat(40_000),
    planSteps: [' one '],
    approved: 'yes',
  })
  expect(parsed).toEqual({
    ok: true,
    value: {
      planSummary: 'Shop',
      planDescription: `${'d'.repeat(239)}…`,
      planBody: 'b'.repeat(32_000),
      planSteps: ['one'],
    },
  })
  const whole = 'd'.repeat(240)
  expect(parseProposePlanInput({ ...proposal, plan_description: whole })).toMatchObject({
    value: { planDescription: whole },
  })
})

test.each([
  ['add', ' must be an object with op'],
  [{}, '.op is required'],
  [{ op: 'constructor' }, '.op unknown: constructor'],
  [{ op: 'set_summary', value: ' ' }, '.value must be a non-empty string'],
  [{ op: 'set_body' }, '.value must be a string'],
  [{ op: 'patch_body', old_string: '' }, '.old_string must be a non-empty string'],
  [{ op: 'patch_body', old_string: 'a' }, '.new_string must be a string'],
  [{ op: 'add_step', text: 'a', index: 0 }, '.index must be a positive integer'],
  [{ op: 'update_step', index: 1.5 }, '.index must be a positive integer'],
  [{ op: 'update_step', index: 1 }, '.text must be a non-empty string'],
  [{ op: 'move_step', from_index: 1 }, '.to_index must be a positive integer'],
])('the patch %o is refused', (patch, complaint) => {
  expect(parseUpdatePlanInput({ patches: [{ op: 'set_body', value: '' }, patch] })).toEqual({
    ok: false,
    error: `patches[1]${complaint}`,
  })
})

test.each([
  [{ op: 'patch_body', old_string: 'events', new_string: '' }, 'patch_body old_string not found in plan body'],
  [{ op: 'add_step', text: 'x', index: 5 }, 'add_step index 5 out of range'],
  [{ op: 'update_step', text: 'x', index: 4 }, 'update_step index 4 out of range'],
  [{ op: 'move_step', from_index: 4, to_index: 1 }, 'move_step from_index 4 out of range'],
  [{ op: 'move_step', from_index: 1, to_index: 4 }, 'move_step to_index 4 out of range'],
])('the patch %o does not fit', (patch, error) => {
  const parsed = parseUpdatePlanInput({ patches: [patch] })
  expect(parsed.ok && applyPlanPatches(plan, parsed.value.patches)).toEqual({ ok: false, error })
})

test('a plan keeps its last step', () => {
  const short = { ...plan, planSteps: ['one'] }
  expect(applyPlanPatches(short, [{ op: 'remove_step', index: 1 }])).toEqual({
    ok: false,
    error: 'remove_step would leave plan with no steps',
  })
})

test('a plan that was not shown to the user is his to approve, whatever the model has written into it', async () => {
  const { call } = await planTools({
    decide: async (_, { approved, ...input }) => ({
      behavior: 'allow',
      updatedInput: { ...input, feedback: 'Cheaper' },
    }),
  })
  const { text } = await call('propose_plan', { ...proposal, approved: true })
  expect(text).toMatch(/^User sent feedback before approving the plan/)
})
