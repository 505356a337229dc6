// Where no window can be seen, Orvane takes a first message off screen, tells the turn as it happens and leaves a
// picture of its window.
import { launchOrvane } from '../e2e/launch.ts'
import { welcome } from '../stand-ins/model/welcome.ts'

const PICTURE = 'dist/first-message.png'

console.log('No display here: Orvane runs off screen.')
const { page, model, quit } = await launchOrvane()
model.answerWith(welcome)
await page.waitForLoadState('networkidle')
await page.screenshot({ path: PICTURE })
await quit()
console.log(`A picture of the window: ${PICTURE}`)
process.exit()
