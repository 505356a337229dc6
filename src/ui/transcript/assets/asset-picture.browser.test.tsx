import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { Thumbnail } from './asset-picture.tsx'

test('a thumbnail that does not load gives way to an icon, and the next one is tried', async () => {
  const { container, rerender } = await render(<Thumbnail url="data:image/png;base64,AAAA" />)
  await expect.poll(() => container.firstElementChild?.localName).toBe('svg')

  await rerender(<Thumbnail url="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='7' height='7'/>" />)
  await expect.poll(() => container.querySelector('img')?.naturalWidth).toBe(7)
})
