import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFailed, onTestFinished, test } from 'vitest'
import { createChance } from '../../src/shared/chance-fixture.ts'
import type { ChatGroup } from '../../src/shared/chats.ts'
import { startModel } from '../../stand-ins/model/model.ts'
import type { ToolFault } from '../../stand-ins/studio/faults.ts'
import { startStudio } from '../../stand-ins/studio/start-studio.ts'
import { launchOrvane } from '../launch.ts'
import { createAgent, QUESTION } from './agent.ts'
import { readingsIn, windowOf } from './window.ts'

// The same stories every time. STORY_SEEDS=7,8,9 STORY_STEPS=40 plays others, or the one that a failure names.
const { STORY_SEEDS = '1,2', STORY_STEPS = '16' } = process.env
const STEPS_BETWEEN_CHECKS = 8
const PATIENT = { timeout: 180_000, interval: 25 }

const WRITING_TOOLS = ['multi_edit', 'execute_luau']

const LIST_THINGS = `local names = {}
for _, one in game:GetDescendants() do table.insert(names, one.Name:match("^Thing%d+$")) end
return table.concat(names, " ")`

/** What is written at a card goes to the agent as the reason for a no, and is no message of the chat. */
const wishesIn = (text: string): string[] => text.match(/(?<!Rejected by user: )wish\d+/g) ?? []

/** A user, an agent and a Studio that each do what the seed says. Studio and the model outlive the application. */
async function startStory(seed: number) {
  const chance = createChance(seed)
  const [model, studio] = await Promise.all([startModel(), startStudio()])
  model.answerWith(createAgent(createChance(-seed)))
  const env = { ANTHROPIC_BASE_URL: model.url, TESSELYN_STUDIOMCP_PATH: studio.program }
  let orvane = await launchOrvane({ env })
  let window = windowOf(orvane.page)
  let wishes = 0
  let studioIsDoneAt = 0
  onTestFinished(async () => {
    await orvane.kill()
    await Promise.all([model.stop(), studio.close()])
  })

  const isRunning = async () => ((await orvane.bridge('listRunningChats')) as string[]).length > 0
  const hasChat = async () =>
    ((await orvane.bridge('listChatsByProject')) as ChatGroup[]).some(({ chats }) => chats.length > 0)
  const until = (holds: () => Promise<boolean>) => expect.poll(holds, PATIENT).toBe(true)
  const untilItWaits = () => until(async () => (await window.has(/^Approve/)) || !(await isRunning()))
  const untilConnected = () => until(() => window.has(/^(Send|Stop|Reject and revise)$/))

  async function findChat() {
    await orvane.page.setViewportSize({ width: 1280, height: 5000 })
    await untilConnected()
    if (await hasChat()) await window.openChat()
  }

  async function reload(unseenMs = 0) {
    await orvane.page.reload()
    await sleep(unseenMs)
    await findChat()
  }

  async function say(words = '') {
    await untilConnected()
    await window.say(`wish${++wishes} ${words}`)
    // Studio may have gone in this very moment.
    await window.press('Got it')
  }

  /** Sends messages until the agent wants to change something. */
  async function untilCard() {
    await untilItWaits()
    for (let tries = 0; tries < 5 && !(await window.has(/^Approve/)); tries += 1) {
      await say()
      await sleep(100)
      await untilItWaits()
    }
  }

  /** With a fault, it returns once the change has reached Studio. */
  async function approve(fault?: ToolFault) {
    await (fault ? untilCard() : untilItWaits())
    const { tools } = studio.faults
    for (const tool of fault ? WRITING_TOOLS : []) tools[tool] = { ...fault, times: 1 }
    if (!(await window.press(/^Approve/)) || !fault) return
    // An edit may be refused before it is written.
    const pressedAt = Date.now()
    await until(
      async () => WRITING_TOOLS.some((tool) => !tools[tool]) || !(await isRunning()) || Date.now() - pressedAt > 2000,
    )
    studio.faults.tools = {}
    studioIsDoneAt = Math.max(studioIsDoneAt, Date.now() + (fault.delayMs ?? 0))
  }

  async function stop() {
    await window.clearField()
    await window.press('Stop')
  }

  /** Stops whatever works or is about to. */
  async function rest() {
    studio.faults.tools = {}
    await until(async () => {
      await stop()
      await window.press('Remove from queue')
      return !(await window.has(/^(Stop|Connect to Studio to send|Remove from queue)$/)) && !(await isRunning())
    })
  }

  const inTurn =
    (...steps: (() => Promise<unknown>)[]) =>
    async () => {
      for (const step of steps) await step()
    }
  const steps: Record<string, [weight: number, step: () => Promise<unknown>]> = {
    'send or queue': [6, say],
    approve: [5, () => approve()],
    'approve to the end': [3, () => until(async () => !(await window.press(/^Approve/)) && !(await isRunning()))],
    reject: [1, inTurn(untilCard, () => window.press(/^Reject/))],
    stop: [2, stop],
    'stop at a card': [1, inTurn(untilCard, stop)],
    'stop while Studio is slow': [3, inTurn(() => approve({ delayMs: chance.is(0.8) ? 400 : 2500 }), stop)],
    'queue and stop': [2, inTurn(() => approve({ delayMs: 400 }), say, stop)],
    'send now': [1, inTurn(say, () => window.press('Send queued message now'))],
    retry: [2, () => window.press('Retry')],
    undo: [2, inTurn(rest, () => window.undo(chance.is(0.7)))],
    reload: [2, () => reload(chance.among([0, 300]))],
    'approve and reload': [
      2,
      inTurn(
        () => approve({ delayMs: 200 }),
        () => reload(chance.among([0, 600])),
      ),
    ],
    'Studio goes away': [1, () => approve({ exits: true })],
    'quit and restart': [
      1,
      async () => {
        if (chance.is(0.7)) await (chance.is(0.5) ? untilCard() : approve({ delayMs: 400 }))
        await orvane.quit()
        orvane = await launchOrvane({ env, dataFolder: orvane.dataFolder })
        window = windowOf(orvane.page)
        await findChat()
      },
    ],
    'delete the chat': [
      1,
      async () => {
        if (!(await hasChat()) || chance.is(0.5)) return
        await orvane.page.reload()
        await window.deleteChat()
        await until(async () => !(await isRunning()))
      },
    ],
  }
  const names = Object.entries(steps).flatMap(([name, [weight]]) => Array<string>(weight).fill(name))
  const NEEDS_NO_RUN = ['send or queue', 'retry', 'undo']

  await findChat()
  return {
    async step(): Promise<string> {
      const name = chance.among(names) ?? ''
      if (!NEEDS_NO_RUN.includes(name) && !(await isRunning())) {
        await say()
        await sleep(100)
      }
      await steps[name]?.[1]()
      await sleep(chance.among([0, 0, 50, 300]))
      return name
    },

    async check() {
      await rest()
      const live = await window.read()
      await reload()
      await expect.poll(window.read, { ...PATIENT, timeout: 30_000 }).toBe(live)

      await sleep(Math.max(0, studioIsDoneAt - Date.now()))
      const things = (await studio.run(LIST_THINGS)).split(' ')
      const untrue = [...readingsIn(live)].filter(
        ([name, reading]) => reading !== 'unknown' && things.includes(name) !== (reading === 'done'),
      )
      expect(untrue, live).toEqual([])

      // The agent knows each message of the chat at most once, and none that was taken back.
      await rest()
      await say(QUESTION)
      await expect.poll(window.read, PATIENT).toContain(`wish${wishes} ${QUESTION} All of it.`)
      const known = wishesIn(JSON.stringify(model.requests.at(-1)?.messages))
      const shown = wishesIn(await window.read())
      expect(known, live).toEqual(shown.filter((wish) => known.includes(wish)))
      const answered = (await window.read()).match(/wish\d+(?= what do you remember\? All of it)/g)
      expect(known, 'the agent has lost its session').toEqual(expect.arrayContaining(answered ?? []))
    },
  }
}

test.each(STORY_SEEDS.split(',').map(Number))(
  'story %i: what the chat tells is true of the place, and reads the same after a reload',
  async (seed) => {
    const story = await startStory(seed)
    const played: string[] = []
    onTestFailed(() => console.error(`Story ${seed}: ${played.join(', ')}`))
    while (played.length < Number(STORY_STEPS)) {
      played.push(await story.step())
      if (played.length % STEPS_BETWEEN_CHECKS === 0) await story.check()
    }
  },
  1_800_000,
)
