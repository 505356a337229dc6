import '../../base/tokens.css'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ThinkingControl } from './thinking-control.tsx'
import type { ThinkingKey } from './thinking-level.ts'

function Control({ chosen }: { chosen: ThinkingKey[] }) {
  const [level, setLevel] = useState<ThinkingKey>('off')
  const choose = (next: ThinkingKey) => {
    chosen.push(next)
    setLevel(next)
  }
  return <ThinkingControl level={level} recommended="high" onChange={choose} />
}

test('a drag sets every level that it passes, and the thumb settles on the last one', async () => {
  const chosen: ThinkingKey[] = []
  await render(<Control chosen={chosen} />)
  const thumb = page.getByRole('slider', { name: 'Thinking' }).element()
  const track = thumb.closest('[data-held]') as HTMLElement
  const { left, width } = track.getBoundingClientRect()
  const point = (type: string, fraction: number) =>
    thumb.dispatchEvent(new PointerEvent(type, { clientX: left + fraction * width, bubbles: true }))
  const middle = () => {
    const box = thumb.getBoundingClientRect()
    return (box.left + box.width / 2 - left) / width
  }

  point('pointerdown', 0)
  await expect.element(track).toHaveAttribute('data-held', 'true')
  for (const fraction of [0.2, 0.4, 0.6, 0.8, 0.9]) {
    point('pointermove', fraction)
    await expect.poll(middle).toBeCloseTo(fraction, 2)
  }
  expect(chosen).toEqual(['low', 'medium', 'high'])
  point('pointerup', 0.9)
  await expect.element(track).toHaveAttribute('data-held', 'false')
  await expect.poll(middle).toBeGreaterThan(0.95)
  point('pointermove', 0.1)
  expect(chosen).toHaveLength(3)
})
