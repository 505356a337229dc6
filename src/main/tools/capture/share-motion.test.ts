import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { capturePlayMotion } from '../../capture/motion.ts'
import { scriptedStudio } from '../../studio/scripted-studio-fixture.ts'
import type { ChatSurface } from '../tool-context.ts'
import { connectTools } from '../tool-fixture.ts'

// A real capture takes seconds; it has tests of its own, on a clock that they move.
vi.mock('../../capture/motion.ts')

test.each([
  [
    { ok: true, motionId: 'clip', frameCount: 4, warning: 'Scripts stayed.' },
    'Motion shared with the user: "Motion" (4 frames). You never see the frames. Scripts stayed.',
    [{ label: 'Motion', motionId: 'clip', frameCount: 4 }],
  ],
  [
    { ok: false, error: 'No frames.', hint: 'Read the console.', warning: 'Scripts stayed.' },
    'Error: share_play_motion: No frames. Read the console. Scripts stayed.',
    [],
  ],
] as const)(
  'the agent hears what went wrong, and of scripts that stayed in the place: %j',
  async (captured, text, cards) => {
    vi.mocked(capturePlayMotion).mockResolvedValue(captured)
    const shown: unknown[] = []
    const chat = { onUiMotion: (clip) => void shown.push(clip) } as ChatSurface
    const { ask } = await connectTools(await scriptedStudio(() => 'ok'), { context: { windowId: 'a', chat } })
    expect(await ask('share_play_motion', { label: ' ' })).toBe(text)
    expect(shown).toEqual(cards)
  },
)

test('code that Luau cannot parse is refused before anything is filmed', async () => {
  vi.stubEnv('TESSELYN_LUAU_LSP_DIR', join(import.meta.dirname, '../../../../stand-ins/luau-lsp'))
  vi.mocked(capturePlayMotion).mockClear()
  const { ask } = await connectTools(await scriptedStudio(() => 'ok'), {
    context: { windowId: 'a', chat: {} as ChatSurface },
  })
  expect(await ask('share_play_motion', { client_code: 'local speed = = 5' })).toMatch(
    /^Error: Not run: client_code has SYNTAX errors/,
  )
  expect(capturePlayMotion).not.toHaveBeenCalled()
  vi.unstubAllEnvs()
})
