import '../../shell/tokens.css'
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
  const { left, width } = (thumb.parentElement as HTMLElement).getBoundingClientRect()
  const point = async (type: string, fraction: number) => {
    thumb.dispatchEvent(new PointerEvent(type, { clientX: left + fraction * width, bubbles: true }))
    await new Promise(requestAnimationFrame)
  }
  const middle = () => {
    const box = thumb.getBoundingClientRect()
    return (box.left + box.width / 2 - left) / width
  }

  await point('pointerdown', 0)
  for (const fraction of [0.2, 0.4, 0.6, 0.8, 0.9]) await point('pointermove', fraction)
  expect(chosen).toEqual(['low', 'medium', 'high'])
  expect(middle()).toBeCloseTo(0.9, 2)
  await point('pointerup', 0.9)
  await expect.poll(middle).toBeGreaterThan(0.95)
  await point('pointermove', 0.1)
  expect(chosen).toHaveLength(3)
})
