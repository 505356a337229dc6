import { refuse } from '../../shared/outcome.ts'
import type { PermissionKind } from '../../shared/reviews.ts'
import { NO_PLAN_DRAFT } from '../../shared/run-failures.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import { sleep } from '../../shared/timing.ts'
import type { DemoSettings } from './address.ts'
import { FILM6_MEMORY, SAMPLE_MEMORY } from './memory.ts'
import type { Family, PageHandlers } from './page-wire.ts'
import viewport from './pictures/viewport.jpg'
import type { Runs } from './runs.ts'
import { assetsIn, BLENDER_STATES, SKILLS, usageSummary } from './samples.ts'
import { toneClip } from './tone.ts'

/** Bridge members that demo mode lacks. The page hides the features that need them. */
export const MISSING_MEMBERS = [
  'loadChatImage',
  'getContextTokens',
  'getMemoryEnabled',
  'setMemoryEnabled',
  'getExternalMcp',
  'setExternalMcp',
] as const

type AgentChannel = Exclude<
  Family<'agent' | 'blender' | 'settings' | 'usage'>,
  `agent:${(typeof MISSING_MEMBERS)[number]}`
>

interface AgentOptions {
  settings: DemoSettings
  runs: Runs
  connect(): AgentSnapshot | Promise<AgentSnapshot>
  isStudioRunning(): boolean
  /** Lets a script answer the task. */
  play: PageHandlers['agent:run']
}

/** The agent channels of demo mode. Apart from runs, reviews and permissions, their answers are fixed samples. */
export function createAgent({ settings, runs, connect, isStudioRunning, play }: AgentOptions) {
  const images = new Map<string, { data: string; mimeType: string }>()
  let mockStoredApiKey = ''
  /** The kinds of change that need no review, shared by all chats. */
  let chatGrants: PermissionKind[] = []
  let chatAllowAll = false

  const isAllowed = (kind: PermissionKind) => chatAllowAll || chatGrants.includes(kind)

  const handlers: PageHandlers<AgentChannel> = {
    'agent:connect': connect,
    'agent:isStudioRunning': isStudioRunning,
    'agent:run': play,
    'agent:stop': ({ runId }) => ({ stopped: runs.stop(runId) }),
    'agent:stopChat': ({ chatId }) => ({ stopped: runs.stopChat(chatId) }),
    'agent:injectMessage': ({ runId }) => ({ injected: runs.isInterruptible(runId) }),
    'agent:listRunningChats': () => runs.going().flatMap(({ chatId }) => chatId ?? []),
    'agent:joinRun'({ chatId }) {
      const run = runs.going().find((one) => one.chatId === chatId)
      return run && { runId: run.id, seq: 0, unread: [], isAnswered: false }
    },
    'agent:stopSubagent': ({ runId }) => ({ stopped: runs.isInterruptible(runId) }),

    'agent:getPendingReview': ({ chatId }) => runs.pending(chatId),
    'agent:approveReview'({ toolUseID, ...options }) {
      const kind = runs.permissionOf(toolUseID)
      if (options.alwaysAllow && kind && !chatGrants.includes(kind)) chatGrants = [...chatGrants, kind]
      return runs.approve(toolUseID, options)
    },
    'agent:rejectReview': ({ toolUseID, message }) => runs.reject(toolUseID, message),
    'agent:holdAssetPick': ({ toolUseID, hold }) => ({ ok: runs.holdAssetPick(toolUseID, hold) }),
    'agent:discardPlanDraft': ({ chatId }) => runs.discardPlan(chatId),
    'agent:approvePlanDraft': () => refuse(NO_PLAN_DRAFT),
    'agent:getPlanMode': ({ chatId }) => runs.isPlanning(chatId),
    'agent:setPlanMode'({ chatId, on }) {
      runs.setPlanMode(chatId, on)
      return on
    },

    'agent:rollbackLastEdit': () => (runs.undoLast() ? { ok: true } : refuse('Nothing to roll back')),
    'agent:checkRollback': () => ({ ok: true }),
    'agent:rollbackToRuns': ({ runIds }) => ({ ok: true, rolledBack: runs.undoRuns(runIds) }),
    'agent:hasApplyHistory': runs.hasEdits,
    'agent:listUndoableRuns': runs.undoableRuns,
    'agent:exitStudioPlay': () => ({ ok: true }),
    'agent:selectScriptInStudio': () => ({ ok: true }),

    'agent:listChatPermissions': () => chatGrants,
    'agent:revokeChatPermission'({ kind }) {
      chatGrants = chatGrants.filter((other) => other !== kind)
      return chatGrants
    },
    'agent:setChatPermissions'({ kinds }) {
      chatGrants = [...new Set(kinds)]
      runs.releaseMockReview(isAllowed)
      return chatGrants
    },
    'agent:getChatAllowAll': () => chatAllowAll,
    'agent:setChatAllowAll'({ enabled }) {
      chatAllowAll = enabled
      runs.releaseMockReview(isAllowed)
      return chatAllowAll
    },
    'agent:forgetChatPermissions'() {
      chatGrants = []
      chatAllowAll = false
    },

    'agent:rekeyProjectNotes': () => 0,
    'agent:listMemory': () => (settings.FILM6 ? FILM6_MEMORY : SAMPLE_MEMORY),
    'agent:writeMemory': () => ({ ok: true }),
    'agent:deleteMemory': () => ({ ok: true }),
    'agent:getSkillsCatalog': () => SKILLS,
    'agent:getChatUserSkills': () => [],
    'agent:applyUserSkill': () => ({ ok: true }),
    'agent:clearUserSkill': () => ({ ok: true }),
    'agent:getPlaceCapabilities': () => [],
    'agent:setPlaceCapability': () => ({ ok: true }),

    'agent:saveChatImage'({ data, mimeType }) {
      const id = `mock-img-${Math.random().toString(36).slice(2, 10)}`
      images.set(id, { data, mimeType })
      return { ok: true, id, mimeType }
    },
    'agent:getUiScreenshotDataUrl'({ screenshotId: id }) {
      const image = images.get(id)
      if (image) return `data:${image.mimeType};base64,${image.data}`
      if (id.startsWith('film-')) return `/__film/${id}.jpg`
      return id.startsWith('mock-seen') ? viewport : null
    },
    'agent:getMotionFrameDataUrls': ({ motionId: id }) =>
      id.startsWith('film-') ? [0, 1, 2, 3, 4].map((frame) => `/__film/${id}-${frame}.jpg`) : null,
    async 'agent:loadAudioClip'({ assetId }) {
      await sleep(400)
      return toneClip(assetId)
    },
    'agent:previewAssets': ({ text }) => ({ assets: assetsIn(text) }),

    'blender:state': () => BLENDER_STATES.ready,
    'blender:install': () => BLENDER_STATES.downloading,
    'blender:cancel': () => BLENDER_STATES.cancelled,
    'blender:remove': () => BLENDER_STATES.removed,

    'settings:setApiKey'({ key }) {
      const given = key.trim()
      if (!given) return refuse('Enter a key first.')
      mockStoredApiKey = given
      return { ok: true }
    },
    'settings:getApiKeyStatus': () => ({ hasStoredKey: mockStoredApiKey !== '', envKeyActive: false }),
    'usage:get': usageSummary,
  }

  return { handlers, images, isAllowed }
}
