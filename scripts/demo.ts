// Shows the window page alone in a browser, without the application behind it.
import { createServer } from 'vite'

const server = await createServer()
await server.listen()
console.log('The page alone, with seeded chats:')
server.printUrls()
console.log('Under /gallery it shows every shared control in every state.')
server.openBrowser()
