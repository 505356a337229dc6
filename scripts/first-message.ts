// Where no window can be seen, Orvane takes a first message off screen, tells the turn as it happens and leaves a
// picture of its window.
import { launchOrvane } from '../e2e/launch.ts'
import type { AgentEvent } from '../src/shared/agent-events.ts'
import type { ReviewEvent } from '../src/shared/reviews.ts'
import { welcome } from '../stand-ins/model/welcome.ts'

const PICTURE = 'dist/first-message.png'
const MESSAGE = 'What is in this place?'

/** What a person would want to read of an event; nothing for most. */
function lineOf(event: AgentEvent | ReviewEvent): string | undefined {
  switch (event.type) {
    case 'assistant-text':
      return `Orvane: ${event.text}`
    case 'tool-call':
      return `  ${event.name.split('__').at(-1)} ${JSON.stringify(event.input)}`
    case 'review-requested':
      return '  … asks you first. Here it is approved.'
    case 'error':
      return `  failed: ${event.message}`
    default:
      return undefined
  }
}

console.log('No display here: Orvane runs off screen, with a stand-in for Studio and for the model.\n')
const { page, bridge, events, model, quit } = await launchOrvane()
model.answerWith(welcome)
// Before Studio is found, no message goes out.
await bridge('connect')

console.log(`You: ${MESSAGE}`)
const composer = page.getByRole('textbox', { name: 'Message' })
await composer.fill(MESSAGE)
await composer.press('Enter')
let lastLine: string | undefined
for (let told = 0; ; told += 1) {
  await events.until(() => events.length > told, 60_000)
  const event = events[told]
  if (!event) break
  const line = lineOf(event)
  // Asked about its untested change, the model repeats its answer. The window shows that once as well.
  if (line && line !== lastLine) console.log(line)
  lastLine = line ?? lastLine
  if (event.type === 'review-requested') await bridge('approveReview', event.toolUseID)
  if (event.type === 'done' || event.type === 'stopped') break
}

await page.screenshot({ path: PICTURE })
await quit()
console.log(`\nA picture of the window: ${PICTURE}`)
process.exit()
