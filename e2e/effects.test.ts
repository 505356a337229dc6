import { expect, onTestFinished, test } from 'vitest'
import { launchOrvane } from './launch.ts'

test('the effects of a run come with it, and leave a window that asks for no frame', async () => {
  const { page, model, quit } = await launchOrvane()
  onTestFinished(async () => void (await quit()))
  await page.addInitScript(`{
    const request = requestAnimationFrame
    let asked = 0
    window.requestAnimationFrame = (callback) => (asked++, request(callback))
    window.framesAskedFor = async () => {
      const before = asked
      for (let frame = 0; frame < 6; frame++) await new Promise(request)
      return asked - before
    }
  }`)
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.reload()
  const framesAskedFor = () => page.evaluate<number>('framesAskedFor()')
  const glows = page.locator('[data-beam][data-active]:not([data-paused])')
  const stop = page.getByRole('button', { name: 'Stop', exact: true })
  await expect.poll(() => glows.count()).toBe(1)

  await page.getByRole('button', { name: 'Send', exact: true }).waitFor()
  model.script([{ fault: 'stalls' }])
  await page.keyboard.type('Open the door\n')
  await expect.poll(() => glows.count()).toBe(2)
  const isOrbDrawn = `document.querySelector('canvas')?.getContext('2d').getImageData(0, 0, 20, 20).data.some(Boolean)`
  await expect.poll(() => page.evaluate(isOrbDrawn)).toBe(true)

  // The run goes on out of sight, where neither its orb nor its glows move.
  await page
    .getByRole('button', { name: /^New chat/ })
    .first()
    .click()
  await page.emulateMedia({ colorScheme: 'light' })
  await expect.poll(framesAskedFor).toBe(0)
  expect(await glows.count()).toBe(0)

  await page
    .getByRole('button', { name: /^Open the door/ })
    .first()
    .click()
  await expect.poll(framesAskedFor).toBeGreaterThan(0)
  await stop.click()
  await expect.poll(framesAskedFor).toBe(0)
  expect(await glows.count()).toBe(0)
})
