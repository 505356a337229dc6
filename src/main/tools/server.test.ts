/*
 * Checks the tool server as a client sees it: which tools it lists, in which order, what input
 * reaches them and what answer comes back. Two tests build each listed tool's input from its own
 * JSON schema with leastInput, so a new tool is covered without a case of its own. Where the
 * tool's real work does not matter, a wrapHandler answers in its place; the Play test lets the
 * real handlers run.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import { bareToolName, PLAY_TOOLS, SERVER_TOOL_ORDER, toolsForMode } from '../../shared/tool-names.ts'
import type { BlenderContext } from '../blender/runtime.ts'
import { scriptedStudio } from '../studio/scripted-studio-fixture.ts'
import { createToolServices } from './services.ts'
import { tool } from './tool.ts'
import type { ChatSurface } from './tool-context.ts'
import { connectTools, openStudioTools } from './tool-fixture.ts'
import { capToolText, textResult } from './tool-result.ts'

/**
 * Empty objects are enough: the server adds the chat and Blender tools when these are present, and
 * the Play test, which runs the handlers, adds the method it needs.
 */
const chat = {} as ChatSurface
const blender = {} as BlenderContext

test.each([
  ['agent', {}],
  ['agent', { memory: false, vision: false, blender: true }],
  ['ask', {}],
] as const)('the tools of %s mode with %j stand in the order of the catalogue', async (mode, caps) => {
  const { list } = await connectTools(await scriptedStudio(() => 'ok'), { mode, caps, context: { chat, blender } })
  const allowed = toolsForMode(mode, caps).map(bareToolName)
  const offered = await list()
  expect(offered.map(({ name }) => name)).toEqual(SERVER_TOOL_ORDER.filter((name) => allowed.includes(name)))
  for (const { name, description, inputSchema } of offered) {
    expect(description, name).toBeTruthy()
    // The bounds of a number type would only cost tokens.
    expect(JSON.stringify(inputSchema), name).not.toContain(String(Number.MAX_SAFE_INTEGER))
  }
})

interface Schema {
  type?: string
  enum?: unknown[]
  properties?: Record<string, Schema>
  required?: string[]
  items?: Schema
  minItems?: number
}

/** The least that a tool's JSON schema asks for, with the placeholder in all its optional fields if there is one. */
function leastInput(schema: Schema, placeholder?: unknown): unknown {
  // An array without minItems gets one item, so that the fields inside its items are tried too.
  // With null as placeholder, a required string a and an optional number b give { a: 'Workspace',
  // b: null }; without a placeholder b is left out.
  const { type, enum: values, properties = {}, required = [], items = {}, minItems = 1 } = schema
  // Comes before the type, because a schema with an enum can also say that it is a string, and
  // 'Workspace' need not be among its values.
  if (values) return values[0]
  if (type === 'object') {
    const fields = Object.entries(properties).flatMap(([name, field]) => {
      if (required.includes(name)) return [[name, leastInput(field, placeholder)]]
      return placeholder === undefined ? [] : [[name, placeholder]]
    })
    return Object.fromEntries(fields)
  }
  if (type === 'array') return Array(minItems).fill(leastInput(items, placeholder))
  // A boolean gives true, as the comparison itself is the value; what remains gives 1.
  return type === 'string' ? 'Workspace' : type === 'boolean' || 1
}

/** The paths of all that the one value holds and the other lacks. */
function additions(value: unknown, other: unknown, path: string): string[] {
  // A key that is present but undefined counts as lacking, since both sides then stringify to
  // undefined; null does not. So { a: 1, b: 0 } against { a: 1 } under the path t gives t.b.
  if (typeof value !== 'object' || value === null || typeof other !== 'object' || other === null) {
    return JSON.stringify(value) === JSON.stringify(other) ? [] : [path]
  }
  const rest = new Map(Object.entries(other))
  // Array indexes stay out of the path, hence pick_asset.candidates.name. Keys that only the other
  // value holds are not reported.
  return Object.entries(value).flatMap(([key, part]) =>
    additions(part, rest.get(key), Array.isArray(value) ? path : `${path}.${key}`),
  )
}

// The fields named here can take the value.
test.each<[unknown, string[]]>([
  [null, []],
  ['', ['pick_asset.candidates.name', 'pick_asset.candidates.note']],
  [
    0,
    [
      'docs_read.context_lines',
      ...['play_input.x', 'play_input.y', 'play_input.z'],
      ...['visual_check', 'ui_layout_check', 'share_ui_screenshot'].map((name) => `${name}.wait_seconds`),
      'blender_import.rotation_y',
    ],
  ],
  [[], []],
])('an optional field that a model fills with %j counts as left out', async (placeholder, exceptions) => {
  let received: unknown
  const { list, call } = await connectTools(await scriptedStudio(() => 'ok'), {
    caps: { blender: true },
    context: {
      chat,
      blender,
      wrapHandler: () => async (input) => {
        received = input
        return textResult('taken')
      },
    },
  })
  const kept = new Set<string>()
  for (const { name, inputSchema } of await list()) {
    const read = async (input: unknown) => {
      // An input that was turned down would leave the previous call's input in received, so the
      // answer is checked first.
      expect(await call(name, input as Record<string, unknown>), name).toEqual(textResult('taken'))
      return received
    }
    const plain = await read(leastInput(inputSchema))
    for (const path of additions(await read(leastInput(inputSchema, placeholder)), plain, name)) kept.add(path)
  }
  expect([...kept]).toEqual(exceptions)
})

test('the tools that claim Play for their run are those that start it', async () => {
  const { studio, list, call, close } = await openStudioTools(
    {},
    {
      context: { chat: { ...chat, hasSharedUiScreenshotThisRun: () => false } },
      services: createToolServices({ fetch: async () => Response.json({}) }),
    },
  )
  // Start is refused, so that no tool gets the game running; the request for it is still recorded.
  studio.faults.tools.start_stop_play = { refuses: 'No Play today' }
  const starting = new Set<string>()
  for (const { name, inputSchema } of await list()) {
    // Emptied in place, so that the requests looked at below are those of this tool alone.
    studio.requests.length = 0
    await call(name, leastInput(inputSchema) as Record<string, unknown>)
    if (studio.requests.some((request) => request.arguments.is_start)) starting.add(name)
  }
  await close()
  expect(starting).toEqual(PLAY_TOOLS)
})

test('another agent gets the tools that it may have, in its own words, and those of its session', async () => {
  const seen: string[] = []
  // The names from outside replace those of the mode, but the catalogue still sets their order,
  // and the extra tools come last. The outside wrapper also takes the place of the run's, whose
  // answer must not show up. Extra tools bypass it, so seen holds one name.
  const { list, ask } = await connectTools(await scriptedStudio(() => 'Current Studio Mode: Edit'), {
    mode: 'ask',
    context: { wrapHandler: () => async () => textResult('wrapped by the run') },
    outside: {
      toolNames: ['edit_script', 'get_studio_state', 'game_tree'],
      readOnlyToolNames: [],
      instructions: 'Read the guide first.',
      describe: (name) => `About ${name}`,
      wrapHandler: (name, run) => (input, signal) => {
        seen.push(name)
        return run(input, signal)
      },
      extraTools: {
        orvane_guide: tool({
          description: 'The guide',
          input: { topic: z.string() },
          run: ({ topic }) => textResult(topic),
        }),
      },
    },
  })
  expect((await list()).map(({ name, description }) => `${name}: ${description}`)).toEqual([
    'game_tree: About game_tree',
    'get_studio_state: About get_studio_state',
    'edit_script: About edit_script',
    'orvane_guide: The guide',
  ])
  expect(await ask('get_studio_state')).toBe('Current Studio Mode: Edit')
  expect(await ask('orvane_guide', { topic: 'doors' })).toBe('doors')
  expect(seen).toEqual(['get_studio_state'])
})

test('what a check found goes to the core and not to the model', async () => {
  const findings: unknown[] = []
  const { call } = await connectTools(await scriptedStudio(() => 'ok'), {
    context: {
      onFindings: (toolUseId, found) => findings.push([toolUseId, found]),
      wrapHandler: () => async () => ({
        ...textResult('passed'),
        structuredContent: { uiLayout: { status: 'passed' } },
      }),
    },
  })
  expect(await call('get_studio_state')).toEqual(textResult('passed'))
  expect(findings).toEqual([['use-get_studio_state', { uiLayout: { status: 'passed' } }]])
})

test('a failed call of Studio says where it failed, and a long answer keeps its head and tail', async () => {
  const { ask } = await connectTools(
    await scriptedStudio((name) => (name === 'execute_luau' ? 'x'.repeat(40_001) : { error: 'no such place' })),
  )
  expect(await ask('get_studio_state')).toBe('Error (isError): no such place')
  // The limit of 40,000 is shared out as 28,000 for the head and 12,000 for the tail, which leaves
  // 1 of 40,001 omitted.
  expect(await ask('execute_luau', { description: 'Look', code: 'return 1' })).toMatch(
    /^x{28000}\n\n\[\.\.\. 1 characters omitted\. .*\]\n\nx{12000}$/,
  )
  expect(capToolText('x'.repeat(40_000))).toHaveLength(40_000)
  // Three balloons are six UTF-16 units. A limit of 5 must not cut one in half, so one whole
  // balloon stays at each end.
  expect(capToolText('🎈🎈🎈', 5)).toMatch(/^🎈\n\n.*\n\n🎈$/s)
})
