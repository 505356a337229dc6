import { type Handlers, later } from '../channels.ts'

export type OutsideMcpChannel = 'agent:getExternalMcp' | 'agent:setExternalMcp'

/** The switch that gives other coding agents the Studio tools. */
export const outsideMcpChannels = (): Pick<Handlers<'agent'>, OutsideMcpChannel> => ({
  'agent:getExternalMcp': later('agent:getExternalMcp'),
  'agent:setExternalMcp': later('agent:setExternalMcp'),
})
