import { createBridges } from '../../bridge/bridge.ts'

// Stands where the desktop's own bridge would: every call is refused, nothing is ever pushed.
const { tesselyn, lspBridge } = createBridges(
  {
    invoke: async (channel) => {
      throw new Error(`${channel} needs the desktop application.`)
    },
    send: () => {},
    on: () => () => {},
  },
  { arguments: [], platform: 'browser' },
)

window.tesselyn = tesselyn
window.lspBridge = lspBridge
