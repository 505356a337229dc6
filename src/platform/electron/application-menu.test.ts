import { expect, test } from 'vitest'
import { applicationMenu } from './application-menu.ts'

test.each(['darwin', 'win32'])('on %s users can enlarge the page, and find no developer tools', (platform) => {
  const menu = JSON.stringify(applicationMenu(platform))
  for (const role of ['zoomIn', 'zoomOut', 'resetZoom']) expect(menu).toContain(`"${role}"`)
  // Electron's own View menu brings them along.
  expect(menu).not.toMatch(/viewMenu|reload|DevTools/i)
})
