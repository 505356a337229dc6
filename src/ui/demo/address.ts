const DEMOS = ['tycoon', 'fix', 'review', 'subagents', 'launch', 'shopbug', 'arena', 'launch6'] as const
export type DemoName = (typeof DEMOS)[number]

/** What the page's address says about the demonstration. */
export interface DemoSettings {
  /** What Studio does and which chats there are. Any text is allowed; an unknown one has Studio ready and no chats. */
  scenario: string
  demo: DemoName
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

export function readDemoSettings(address: URLSearchParams): DemoSettings {
  const demo = DEMOS.find((name) => name === address.get('demo')) ?? 'tycoon'
  const ownPlace = PLACES[demo]
  return {
    scenario: address.get('mock') ?? 'populated',
    demo,
    demoPlace: ownPlace === undefined ? 'Neon Tycoon' : (address.get('place') ?? ownPlace),
    userName: address.get('name')?.trim() || 'Robin',
    stack: address.get('stack'),
    banner: address.get('banner'),
    startError: address.get('startError') ?? '',
    runError: address.get('runError') ?? '',
    slow: Math.max(1, Number(address.get('slow')) || 1),
    isTooShortToCompact: address.get('compact') === 'empty',
  }
}
