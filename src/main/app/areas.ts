import type { RequestChannel } from '../../shared/channels.ts'
import { type Handlers, later } from '../channels.ts'
import type { TeardownStep } from './quit.ts'

/** What the start and the end of the application need of the area that runs agents. */
export interface AgentArea {
  handlers: Handlers<'agent' | 'blender' | 'settings' | 'usage'>
  hasActiveRuns(): boolean
  /** Ends the runs that a lost page was streaming; those that wait for an answer stay. Never throws. */
  abortRunsForRendererRecovery(): void
  startExternalMcp(options: ExternalMcpOptions): void
  teardown: readonly TeardownStep[]
}

export interface ExternalMcpOptions {
  isHeadless(): boolean
  /** Hears how many outside agents are connected, whenever that changes. */
  onConnections(count: number): void
}

const laterAll = <Channel extends RequestChannel>(...channels: Channel[]) =>
  Object.fromEntries(channels.map((channel) => [channel, later(channel)])) as Record<Channel, () => never>

export const noAgentsYet: AgentArea = {
  handlers: laterAll(
    'agent:connect',
    'agent:run',
    'agent:stop',
    'agent:stopChat',
    'agent:injectMessage',
    'agent:getContextTokens',
    'agent:stopSubagent',
    'agent:saveChatImage',
    'agent:loadChatImage',
    'agent:getUiScreenshotDataUrl',
    'agent:getMotionFrameDataUrls',
    'agent:loadAudioClip',
    'agent:previewAssets',
    'agent:getPendingReview',
    'agent:approveReview',
    'agent:rejectReview',
    'agent:holdAssetPick',
    'agent:discardPlanDraft',
    'agent:approvePlanDraft',
    'agent:getPlanMode',
    'agent:setPlanMode',
    'agent:exitStudioPlay',
    'agent:selectScriptInStudio',
    'agent:rollbackLastEdit',
    'agent:rollbackToRuns',
    'agent:hasApplyHistory',
    'agent:listChatPermissions',
    'agent:revokeChatPermission',
    'agent:setChatPermissions',
    'agent:getChatAllowAll',
    'agent:setChatAllowAll',
    'agent:forgetChatPermissions',
    'agent:getMemoryEnabled',
    'agent:setMemoryEnabled',
    'agent:listMemory',
    'agent:writeMemory',
    'agent:deleteMemory',
    'agent:rekeyProjectNotes',
    'agent:getSkillsCatalog',
    'agent:getChatUserSkills',
    'agent:applyUserSkill',
    'agent:clearUserSkill',
    'agent:getPlaceCapabilities',
    'agent:setPlaceCapability',
    'agent:isStudioRunning',
    'agent:getExternalMcp',
    'agent:setExternalMcp',
    'blender:state',
    'blender:install',
    'blender:cancel',
    'blender:remove',
    'settings:setApiKey',
    'settings:getApiKeyStatus',
    'usage:get',
  ),
  hasActiveRuns: () => false,
  abortRunsForRendererRecovery: () => {},
  startExternalMcp: () => {},
  teardown: [],
}
