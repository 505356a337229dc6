import type { Handlers } from '../channels.ts'
import type { ExternalMcpManager } from '../outside-mcp/manager.ts'
import { isExternalMcpMode } from '../outside-mcp/stored-settings.ts'

export type OutsideMcpChannel = 'agent:getExternalMcp' | 'agent:setExternalMcp'

/** The switch that gives other coding agents the Studio tools. */
export const outsideMcpChannels = (manager: ExternalMcpManager): Pick<Handlers<'agent'>, OutsideMcpChannel> => ({
  'agent:getExternalMcp': () => manager.status(),
  'agent:setExternalMcp': (ask) => (isExternalMcpMode(ask?.mode) ? manager.setMode(ask.mode) : manager.status()),
})
