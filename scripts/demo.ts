// Shows the window page alone in a browser, without the application behind it.
import { createServer } from 'vite'

const server = await createServer()
await server.listen()
console.log('The page alone, with seeded chats:')
server.printUrls()
console.log(`
Write to the agent, for example:
  fix the wave timer, with a checklist     an edit that you approve
  handoff: why do players leave?           from the numbers to a tested change
  bossnight                                questions, a plan, the build
  courtyard                                three subagents at work
  sandbag                                  a 3D model from clay to its place
  pick a weapon                            a choice of assets
Add ?mock=disconnected, setup or onboarding to the address to see Studio in another state, and ?stack=account to be
signed in. Under /gallery stands every shared control in every state.

In a demonstration, any message plays one scripted run. Add one of these to the address:
  ?mock=demo&demo=launch6        a boss arena: plan, subagents, 3D model, playtest (80 seconds, then a follow-up)
  ?mock=demo&demo=shopbug        a shop exploit, closed by an edit that you review (20 seconds)
  ?mock=demo&demo=subagents      two subagents explore a shop (15 seconds)
  ?mock=demo&demo=launch&live    coins, a shop and a daily reward for a round-based game (1 minute)
These hold long pauses that a screen recorder cuts out:
  ?mock=demo&demo=tycoon         a small tycoon from an empty place
  ?mock=demo&demo=fix            a fault in a shop, found and fixed
  ?mock=demo&demo=review         a fault in a dropper, fixed by an edit that you review
  ?mock=demo&demo=arena          a boss arena from its plan to its playtest
Add &demoPace=2 to play at half speed. Stop does not end a demonstration; a reload does.
`)
server.openBrowser()
