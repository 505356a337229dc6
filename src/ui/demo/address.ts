export const DEMOS = ['tycoon', 'fix', 'review', 'subagents', 'launch', 'shopbug', 'arena', 'launch6'] as const
export type DemoName = (typeof DEMOS)[number]

/** The Roblox username of the person who is signed in and plays in the demonstrations. */
export const DEMO_PLAYER = 'robin_builds'

/** What the page's address says about the demonstration. */
export interface DemoSettings {
  /** What Studio does and which chats there are. Any text is allowed; an unknown one has Studio ready and no chats. */
  scenario: string
  demoScenarioName: DemoName
  /** Factor on every wait of a demonstration. */
  demoPace: number
  /** The "launch" demonstration leaves out its one-minute pause. */
  LAUNCH_LIVE: boolean
  /** "shopbug" or "arena" plays: the small model is the default and has another label. */
  SHOPBUG_UI: boolean
  /** "launch6" plays: the small model is the default, and the memory holds the film's topics. */
  FILM6: boolean
  /** The place that Studio has open in the scenario "demo". */
  demoPlace: string
  /** Who is signed in. */
  userName: string
  /** What the account and update services do; without it there are none. */
  stack: string | null
  banner: string | null
  /** Every run fails to start with this message. */
  startError: string
  /** Every run ends with this message. */
  runError: string
  /** Stretches the time between the steps of most runs. */
  slow: number
  /** The chat is too short to be compacted. */
  isTooShortToCompact: boolean
}

const PLACES: Partial<Record<DemoName, string>> = {
  launch: 'Laser Tag',
  shopbug: 'Sword Shop',
  arena: 'Volcano Island',
  launch6: 'Volcano Island',
}

const resolveDemoPlaceName = (demo: DemoName, address: URLSearchParams) =>
  PLACES[demo] === undefined ? 'Neon Tycoon' : (address.get('place') ?? PLACES[demo])

const factorOf = (value: string | null) => Math.max(1, Number(value) || 1)

export function readDemoSettings(address: URLSearchParams): DemoSettings {
  const demo = DEMOS.find((name) => name === address.get('demo')) ?? 'tycoon'
  const scenario = address.get('mock') ?? 'populated'
  return {
    scenario,
    demoScenarioName: demo,
    demoPace: factorOf(address.get('demoPace')),
    LAUNCH_LIVE: address.has('live'),
    SHOPBUG_UI: scenario === 'demo' && (demo === 'shopbug' || demo === 'arena'),
    FILM6: scenario === 'demo' && demo === 'launch6',
    demoPlace: resolveDemoPlaceName(demo, address),
    userName: address.get('name')?.trim() || 'Robin',
    stack: address.get('stack'),
    banner: address.get('banner'),
    startError: address.get('startError') ?? '',
    runError: address.get('runError') ?? '',
    slow: factorOf(address.get('slow')),
    isTooShortToCompact: address.get('compact') === 'empty',
  }
}
