import type { MenuItemConstructorOptions } from 'electron'

/** Electron enlarges the page only through menu items. On Windows the items have no menu bar, but their keys work. */
const VIEW_MENU: MenuItemConstructorOptions = {
  label: 'View',
  submenu: [
    { role: 'resetZoom' },
    { role: 'zoomIn' },
    // On many keyboards + is typed with Shift, and the same key without it is =.
    { role: 'zoomIn', accelerator: 'CommandOrControl+=', visible: false },
    { role: 'zoomOut' },
    { type: 'separator' },
    { role: 'togglefullscreen' },
  ],
}

/**
 * Takes the place of Electron's default menu, which has "Reload" and the developer tools. On macOS the shortcuts for
 * Copy, Paste, Close and Quit belong to menu items as well.
 */
export const applicationMenu = (platform: string): MenuItemConstructorOptions[] =>
  platform === 'darwin'
    ? [
        { role: 'appMenu' },
        { role: 'editMenu' },
        VIEW_MENU,
        { role: 'windowMenu', submenu: [{ role: 'minimize' }, { role: 'zoom' }, { role: 'close' }] },
      ]
    : [VIEW_MENU]
