import { join } from 'node:path'
import * as electron from 'electron'
import { start } from '../../main/app/start.ts'
import { writableFolder } from '../data-folder.ts'
import { createElectronShell } from './electron-shell.ts'

const { app } = electron
app.setPath('userData', writableFolder(app.getPath('userData')))

start(
  createElectronShell(electron, {
    preload: join(import.meta.dirname, '../bridge/preload.cjs'),
    // An installed application never gives its bridge to a page that a variable names.
    pageServer: app.isPackaged ? undefined : process.env.ORVANE_PAGE_SERVER,
  }),
)
