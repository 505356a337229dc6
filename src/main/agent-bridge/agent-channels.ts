import { randomUUID } from 'node:crypto'
import { isAllowedImageMime, MAX_COMPOSER_IMAGE_BYTES, normalizeImageMime } from '../../shared/image-types.ts'
import { refuse } from '../../shared/outcome.ts'
import { trimmedText } from '../../shared/outside-data.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import type { UsageRange } from '../../shared/usage.ts'
import type { AgentCore } from '../agent/core.ts'
import { planKeyOf } from '../agent/core-state.ts'
import { extractAssetIds } from '../assets/asset-ids.ts'
import type { Handlers } from '../channels.ts'
import type { createMemorySwitch } from '../memory/memory-switch.ts'
import { SKILLS_CATALOG } from '../memory/user-skills.ts'
import type { getStack } from '../stack/stack.ts'
import type { ScreenshotStore } from '../stores/screenshots.ts'
import type { UsageStatsStore } from '../stores/usage-store.ts'
import { isStudioRunning } from '../studio/is-studio-running.ts'
import { selectScriptInStudio } from '../studio/select-script.ts'
import type { OutsideMcpChannel } from './outside-mcp-channels.ts'
import type { RunStreams } from './run-streams.ts'

/** In base64. */
const MAX_IMAGE_CHARS = Math.ceil(MAX_COMPOSER_IMAGE_BYTES / 3) * 4
const MAX_PREVIEWED_CHARS = 20_000
const USAGE_RANGES: readonly UsageRange[] = ['today', '7d', '30d', 'all']

export interface AgentChannelsOptions {
  getCore(): Promise<AgentCore>
  runStreams: RunStreams
  screenshots: ScreenshotStore
  usage: Pick<UsageStatsStore, 'summary'>
  memorySwitch: ReturnType<typeof createMemorySwitch>
  stack: typeof getStack
  /** Pushes a snapshot to the page ahead of the next poll. */
  showSnapshot(snapshot: AgentSnapshot): void
}

/** The page's requests to the agent, except those about the connection to Studio. Failures are returned, not thrown. */
export function agentChannels(options: AgentChannelsOptions) {
  const { getCore, runStreams, screenshots, usage, memorySwitch, stack, showSnapshot } = options

  /** Telemetry gets only the policy, not the chat or its granted kinds. */
  async function reportPermissionPolicy(chatId: string) {
    const { telemetry } = stack() ?? {}
    if (!telemetry) return
    const allowsAll = await (await getCore()).permissions.isAllowAll(chatId)
    telemetry.capturePermissionPolicyChanged({ policy: allowsAll ? 'run-everything' : 'allowlist' })
  }

  return {
    'agent:run': (ask, page) => runStreams.run(ask, page),
    'agent:stop': async ({ runId }) => ({ stopped: await runStreams.stop(trimmedText(runId) || undefined) }),
    'agent:stopChat': async ({ chatId }) => ({ stopped: await runStreams.stopChat(chatId) }),
    'agent:injectMessage': async ({ runId, text, interrupt, messageId }) => {
      const message = { id: trimmedText(messageId) || randomUUID(), text: trimmedText(text) }
      return { injected: await runStreams.inject(trimmedText(runId), message, interrupt === true) }
    },
    'agent:listRunningChats': () => runStreams.runningChats(),
    'agent:joinRun': ({ chatId }, page) => runStreams.join(chatId, page),
    'agent:stopSubagent': async ({ runId, toolUseId }) => ({
      stopped: await (await getCore()).runs.stopSubagent(trimmedText(runId), trimmedText(toolUseId)),
    }),
    'agent:getContextTokens': async ({ sessionId }) => ({
      tokens: await (await getCore()).contextTokens(trimmedText(sessionId)),
    }),

    'agent:getPendingReview': async ({ chatId }) => (await getCore()).cards.getPendingReview(chatId),
    'agent:approveReview': async ({ toolUseID, ...answer }) => (await getCore()).cards.approveReview(toolUseID, answer),
    'agent:rejectReview': async ({ toolUseID, message }) => (await getCore()).cards.rejectReview(toolUseID, message),
    'agent:holdAssetPick': async ({ toolUseID, hold }) => ({
      ok: (await getCore()).choices.holdAssetPick(toolUseID, hold === true),
    }),
    'agent:getPlanMode': async ({ chatId }) => (await getCore()).planMode.isOn(planKeyOf(chatId)),
    'agent:setPlanMode': async ({ chatId, on }) => (await getCore()).planMode.setPlanMode(chatId, Boolean(on)),
    'agent:discardPlanDraft': async ({ chatId }) => (await getCore()).planMode.discardPlanDraft(chatId),
    'agent:approvePlanDraft': async ({ chatId }) => (await getCore()).planMode.approvePlanDraft(chatId),
    'agent:exitStudioPlay': async () => {
      const { play, state } = await getCore()
      const exited = await play.exitStudioPlay()
      if (exited.ok && state.snapshot) showSnapshot(state.snapshot)
      return exited
    },
    'agent:selectScriptInStudio': async ({ targetFile }) => selectScriptInStudio((await getCore()).state, targetFile),
    'agent:rollbackLastEdit': async () => (await getCore()).history.rollbackLastEdit(),
    'agent:checkRollback': async ({ runIds }) => (await getCore()).history.checkRollback(runIds),
    'agent:rollbackToRuns': async ({ runIds }) => (await getCore()).history.rollbackToRuns(runIds),
    'agent:listUndoableRuns': async () => (await getCore()).history.undoableRuns(),
    'agent:hasApplyHistory': async () => !(await getCore()).history.isEmpty(),

    'agent:listChatPermissions': async ({ chatId }) => (await getCore()).permissions.list(chatId),
    'agent:revokeChatPermission': async ({ chatId, kind }) => (await getCore()).permissions.revoke(chatId, kind),
    async 'agent:setChatPermissions'({ chatId, kinds }) {
      const { permissions, releaseParkedReviews } = await getCore()
      const granted = await permissions.setKinds(chatId, kinds)
      // Not awaited, here and below: Studio may be slow, and meanwhile the user can take the permission back.
      void releaseParkedReviews()
      void reportPermissionPolicy(chatId)
      return granted
    },
    'agent:getChatAllowAll': async ({ chatId }) => (await getCore()).permissions.isAllowAll(chatId),
    async 'agent:setChatAllowAll'({ chatId, enabled }) {
      const { permissions, releaseParkedReviews } = await getCore()
      const allowsAll = await permissions.setAllowAll(chatId, enabled === true)
      if (allowsAll) void releaseParkedReviews()
      void reportPermissionPolicy(chatId)
      return allowsAll
    },
    'agent:forgetChatPermissions': async ({ chatId }) => (await getCore()).forgetChat(chatId),

    'agent:getMemoryEnabled': () => memorySwitch.isOn(),
    'agent:setMemoryEnabled': ({ enabled }) => memorySwitch.set(enabled === true),
    'agent:listMemory': async ({ projectId }) => (await getCore()).memory.list(projectId),
    'agent:writeMemory': async ({ projectId, scope, input }) => (await getCore()).memory.write(projectId, scope, input),
    'agent:deleteMemory': async ({ projectId, scope, name }) => (await getCore()).memory.remove(projectId, scope, name),
    'agent:rekeyProjectNotes': async ({ fromProjectIds, toProjectId }) =>
      (await getCore()).memory.rekeyProject(fromProjectIds, toProjectId),

    'agent:getSkillsCatalog': () => SKILLS_CATALOG,
    async 'agent:getChatUserSkills'() {
      const { themes, openProject } = await getCore()
      return themes.getPlaceCapabilities(openProject())
    },
    async 'agent:applyUserSkill'({ skillId }) {
      if (skillId) stack()?.telemetry.captureSkillActivated({ skill_id: skillId })
      const { themes, openProject } = await getCore()
      return themes.setPlaceCapability(openProject(), skillId)
    },
    async 'agent:clearUserSkill'() {
      const { themes, openProject } = await getCore()
      return themes.setPlaceCapability(openProject(), null)
    },
    'agent:getPlaceCapabilities': async ({ projectId, chatsProjectId }) =>
      (await getCore()).themes.getPlaceCapabilities(projectId, chatsProjectId),
    'agent:setPlaceCapability': async ({ projectId, skillId, chatsProjectId }) =>
      (await getCore()).themes.setPlaceCapability(projectId, skillId, chatsProjectId),

    async 'agent:saveChatImage'({ data, mimeType }) {
      if (typeof data !== 'string' || !data || typeof mimeType !== 'string') return refuse('Invalid image')
      if (!isAllowedImageMime(mimeType)) return refuse('Unsupported image type')
      if (data.length > MAX_IMAGE_CHARS) return refuse('Image is too large (max ~4 MB)')
      const storedType = normalizeImageMime(mimeType)
      const { id } = await screenshots.saveUiScreenshot(data, storedType)
      return { ok: true, id, mimeType: storedType }
    },
    async 'agent:loadChatImage'({ id }) {
      const image = await screenshots.readUiScreenshot(trimmedText(id))
      return image ? { ok: true, mimeType: image.mimeType, data: image.base64 } : { ok: false }
    },
    'agent:getUiScreenshotDataUrl': ({ screenshotId }) => screenshots.uiScreenshotDataUrl(screenshotId),
    'agent:getMotionFrameDataUrls': async ({ motionId }) =>
      (await getCore()).motionClips.listMotionFrameDataUrls(trimmedText(motionId)),
    'agent:loadAudioClip': async ({ assetId }) => (await getCore()).loadAudioClip(assetId),
    'agent:previewAssets': async ({ text }) => ({
      assets: await (await getCore()).assets.previewAssets(
        extractAssetIds(trimmedText(text).slice(0, MAX_PREVIEWED_CHARS)),
      ),
    }),
    'agent:isStudioRunning': () => isStudioRunning(),
    'usage:get': (ask) => usage.summary(USAGE_RANGES.find((range) => range === ask?.range) ?? '30d'),
  } satisfies Omit<Handlers<'agent' | 'usage'>, 'agent:connect' | OutsideMcpChannel>
}
