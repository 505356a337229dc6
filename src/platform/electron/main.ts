import { join } from 'node:path'
import * as electron from 'electron'
import { start } from '../../main/app/start.ts'
import { writableFolder } from '../data-folder.ts'
import { createElectronShell } from './electron-shell.ts'

const { app, Menu } = electron
app.setPath('userData', writableFolder(app.getPath('userData')))
// An installed application never gives its bridge to a page that a variable names.
const pageServer = app.isPackaged ? undefined : process.env.ORVANE_PAGE_SERVER

// Electron's default menu has "Reload" and the developer tools, which only development needs.
if (!pageServer) void app.whenReady().then(() => Menu.setApplicationMenu(createMenu()))

/** On macOS the shortcuts for Copy, Paste, Close and Quit belong to menu items. Windows needs no menu for them. */
function createMenu(): electron.Menu | null {
  if (process.platform !== 'darwin') return null
  return Menu.buildFromTemplate([
    { role: 'appMenu' },
    { role: 'editMenu' },
    { role: 'windowMenu', submenu: [{ role: 'minimize' }, { role: 'zoom' }, { role: 'close' }] },
  ])
}

start(createElectronShell(electron, { preload: join(import.meta.dirname, '../bridge/preload.cjs'), pageServer }))
