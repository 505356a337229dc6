/*
 * Puts the plan mode card and the asset choice into a real browser, where focus, key presses and
 * running animations can be checked. The handlers push words into the shared `answers` list, which
 * the tests compare in order and which is emptied before each test. `planMode` is built once when
 * the module loads, so its deadline draws nearer from test to test.
 */
import '../../base/fonts.ts'
import '../../base/tokens.css'
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { realCard } from '../../demo/samples.ts'
import { AssetPickCard } from './asset-pick-card.tsx'
import { PlanModeSwitchCard } from './plan-mode-switch-card.tsx'

const answers: string[] = []
/**
 * Makes a handler that notes its name and, if it gets one, its argument: `say('hold')(true)` adds
 * "hold true". The cards' other handlers are wrapped in a function without parameters, so that a
 * click event never ends up in the text.
 */
const say = (answer: string) => (value?: unknown) =>
  void answers.push(value === undefined ? answer : `${answer} ${value}`)
// Emptied in place, as the handlers hold on to this very array.
beforeEach(() => void answers.splice(0))

/** Has some 60 of its 100 seconds left. */
const planMode = (
  <PlanModeSwitchCard
    review={{
      ...{ kind: 'plan-mode', toolName: '', reason: 'Many doors' },
      ...{ autoAcceptAt: Date.now() + 60_000, delayMs: 100_000 },
    }}
    disabled={false}
    onSwitch={() => say('switch')()}
    onStay={() => say('stay')()}
  />
)

test('Enter switches to plan mode only where it is meant to', async () => {
  const screen = await render(
    <>
      <textarea aria-label="Composer" />
      {planMode}
    </>,
  )
  // With Shift, or inside a text field, Enter belongs to someone else, so both presses must leave
  // the list empty.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}')
  await page.getByLabelText('Composer').click()
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual([])
  // Enter on a focused button presses that button. The card must not take the same key as a
  // switch, or "switch" would be noted too.
  page.getByRole('button', { name: 'Proceed without planning' }).element().focus()
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual(['stay'])
  page.getByRole('region').element().focus()
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual(['stay', 'switch'])

  // The card is still mounted here but cannot be seen, so it must let Enter pass.
  await screen.rerender(<div hidden>{planMode}</div>)
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual(['stay', 'switch'])
})

test('the bar starts where the countdown stands', async () => {
  await render(planMode)
  const bar = page.getByRole('region').element().querySelector('[aria-hidden][data-held]')
  const drain = bar?.getAnimations()[0]?.effect
  if (!(drain instanceof KeyframeEffect)) throw new Error('The bar stands still.')
  const leftMs = Number(drain.getTiming().duration)
  // At most 60 seconds, since some time has gone by since `planMode` was built.
  expect(leftMs).toBeLessThanOrEqual(60_000)
  // The first frame's scale is the share of the delay that is left: 59,900 of 100,000 ms gives
  // 0.599, and multiplied by the delay it is the duration again. The precision of -1 allows a
  // difference of less than 5 ms for rounding.
  expect(Number.parseFloat(String(drain.getKeyframes()[0]?.scale)) * 100_000).toBeCloseTo(leftMs, -1)
})

const [PISTOL, LASER, BOOM] = [8640678553, 6880366374, 138533090376585]
/**
 * Keeps the choice outside the card, as the card takes `selected` from its caller and reports
 * changes through `onSelect`.
 */
function Pick() {
  const [selected, setSelected] = useState(PISTOL)
  return (
    <AssetPickCard
      review={{
        kind: 'asset-pick',
        toolName: '',
        prompt: ' ',
        candidates: [PISTOL, LASER, BOOM].map((id) => realCard(id)),
        recommendedAssetId: PISTOL,
        autoPickAt: Date.now() + 30_000,
        delayMs: 30_000,
      }}
      disabled={false}
      selected={selected}
      onSelect={setSelected}
      onPick={() => say('pick')(selected)}
      onSkip={() => say('skip')()}
      onHold={say('hold')}
    />
  )
}

test('an asset is chosen by keys', async () => {
  await render(<Pick />)
  // The prompt is a single blank, and the region still has a name.
  await expect.element(page.getByRole('region', { name: 'Choose an asset' })).toBeVisible()
  // The first asset is chosen at the start, so the left arrow has nowhere to go and does not wrap
  // round to the last.
  await userEvent.keyboard('{ArrowLeft}{Enter}')
  await userEvent.keyboard('{ArrowRight}{Enter}')
  // From the second asset, one press reaches the last, and the other must stay there.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Enter}')
  expect(answers).toEqual([`pick ${PISTOL}`, `pick ${LASER}`, `pick ${BOOM}`])
})

test('a picture is chosen at the first press and shown large at the second, which stops the countdown', async () => {
  await render(<Pick />)
  const laser = page.getByRole('radio', { name: 'Fast Hyper laser Gun' })
  await laser.click()
  await expect.element(laser).toBeChecked()
  expect(answers).toEqual([])
  await laser.click()
  await expect.element(page.getByRole('dialog', { name: 'Fast Hyper laser Gun' })).toBeVisible()
  expect(answers).toEqual(['hold true'])
  // While the picture is large, Enter closes it and picks nothing.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // `splice` also empties the list, so the check at the end sees just what follows.
  expect(answers.splice(0)).toEqual(['hold true', 'hold false'])
  await page.getByRole('button', { name: 'Use recommended' }).click()
  // The pointer may hold the countdown on its way, and lets it go when it rests.
  expect(answers.filter((answer) => !answer.startsWith('hold'))).toEqual(['skip'])
})

test('pressing a sound plays it and leaves it chosen', async () => {
  // Answers with a failure, so the test needs no sound: the error on the card proves that the
  // press asked for the clip.
  const loadAudioClip = vi.fn(async (assetId: number) => ({ ok: false, assetId, error: 'Stop Play first.' }) as const)
  window.tesselyn = { loadAudioClip } as never
  await render(<Pick />)
  const boom = page.getByRole('radio', { name: 'Explosion Blast Impact Boom' })
  await boom.click()
  await expect.element(page.getByText('Stop Play first.')).toBeVisible()
  await expect.element(boom).toBeChecked()
  window.tesselyn = undefined
})
