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
`)
server.openBrowser()
