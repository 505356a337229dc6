/*
 * Builds the page's bridge objects on top of `ipcRenderer` and exposes each under its own name in
 * the page's world.
 */
import { contextBridge, ipcRenderer } from 'electron'
import { createBridges } from '../../bridge/bridge.ts'

const MAX_LISTENERS = 100

ipcRenderer.setMaxListeners(MAX_LISTENERS)

const bridges = createBridges(
  {
    invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
    send: (channel, ...args) => ipcRenderer.send(channel, ...args),
    on(channel, listener) {
      // The event object stays here; listeners get the payload alone. `off` needs this same
      // wrapper.
      const take = (_event: unknown, ...payload: unknown[]) => listener(...payload)
      ipcRenderer.on(channel, take)
      return () => ipcRenderer.off(channel, take)
    },
  },
  { arguments: process.argv, platform: process.platform },
)
for (const [name, object] of Object.entries(bridges)) contextBridge.exposeInMainWorld(name, object)
