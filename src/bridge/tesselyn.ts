/*
 * Turns the page's method calls into requests on named channels, and pushes from the main process
 * into callbacks. Most request methods pack their parameters into one record under the parameters'
 * own names; those that already take a record pass it on as it is. Methods that begin with "on"
 * subscribe and return what the wire's `on` gives, a function that ends that one subscription.
 * Apart from three values fixed at launch nothing is kept here, so this side demands no order of
 * calls. The title-bar theme alone goes over the raw wire.
 */
import type { RunRequest } from '../shared/agent-events.ts'
import type { Ask, ChromeTheme, NeedsInputNotice, Pushes } from '../shared/channels.ts'
import type {
  AppendMessageRequest,
  LeftByUndo,
  PlaceLink,
  PlanDocumentPatch,
  ResolvePlaceRequest,
} from '../shared/chats.ts'
import type { MemoryScope, MemoryWriteInput } from '../shared/memory.ts'
import type { ExternalMcpMode } from '../shared/outside-mcp.ts'
import type { PlanStepStatus } from '../shared/plans.ts'
import type { ApproveReviewOptions, PermissionKind } from '../shared/reviews.ts'
import type { UsageRange } from '../shared/usage.ts'
import type { RawWire, Wire } from './wire.ts'

/**
 * The equals sign belongs to the prefix, so cutting the prefix off leaves the bare version.
 */
export const APP_VERSION_ARG_PREFIX = '--tesselyn-app-version='
/**
 * A flag without a value: it counts only when an argument equals it as a whole.
 */
export const WINDOW_IS_BACK_ARG = '--tesselyn-window-is-back'

/**
 * Takes the first argument with the prefix: '--tesselyn-app-version=2.0.0' loses its first 23
 * characters and gives '2.0.0'. An empty version stays empty, because `??` replaces only
 * undefined, which is what remains when no argument matches.
 */
export const appVersion = (launchArguments: readonly string[]): string =>
  launchArguments
    .find((argument) => argument.startsWith(APP_VERSION_ARG_PREFIX))
    ?.slice(APP_VERSION_ARG_PREFIX.length) ?? 'unknown'

/** Agent, chats, projects, window, settings and usage, as the page sees them. */
export const createTesselyn = (
  { call, on }: Wire,
  raw: RawWire,
  { version, platform, opening }: { version: string; platform: string; opening: 'new' | 'back' },
) => ({
  version,
  platform,
  /** "back": the window was closed by a quit that the user then cancelled. */
  opening,

  // Sends no argument at all, not even an empty record.
  connect: () => call('agent:connect'),
  // Fourteen parameters by position on the page's side become one record on the wire, so the
  // handler does not depend on their order, but callers do. `sessionId`, `chatId` and `resumeAt`
  // are neighbours of the same type, and the compiler would not notice two of them swapped. A new
  // parameter belongs at the end, and in the record too, or it never leaves the page. `run('Add a
  // door', 'm', 'agent')` sends those three values and leaves the other fields undefined.
  run: (
    task: string,
    model: string,
    mode: string,
    sessionId?: string,
    chatId?: string,
    resumeAt?: string,
    allowAll?: boolean,
    runId?: string,
    effort?: RunRequest['effort'],
    thinking?: boolean,
    panelId?: string,
    images?: RunRequest['images'],
    allowWithoutStudio?: boolean,
    preferLocalApiKey?: boolean,
  ) =>
    call('agent:run', {
      task,
      model,
      mode,
      sessionId,
      chatId,
      resumeAt,
      allowAll,
      runId,
      effort,
      thinking,
      panelId,
      images,
      allowWithoutStudio,
      preferLocalApiKey,
    }),
  saveChatImage: (data: string, mimeType: string) => call('agent:saveChatImage', { data, mimeType }),
  // Without a run the record is still sent, with `runId` undefined.
  stop: (runId?: string) => call('agent:stop', { runId }),
  injectMessage: (runId: string, text: string, interrupt?: boolean, messageId?: string) =>
    call('agent:injectMessage', { runId, text, interrupt, messageId }),
  listRunningChats: () => call('agent:listRunningChats'),
  joinRun: (chatId: string) => call('agent:joinRun', { chatId }),
  // One channel both sets and releases the hold; `hold` tells which.
  holdAssetPick: (toolUseID: string, hold: boolean) => call('agent:holdAssetPick', { toolUseID, hold }),
  loadAudioClip: (assetId: number) => call('agent:loadAudioClip', { assetId }),
  getBlenderState: () => call('blender:state'),
  installBlender: () => call('blender:install'),
  cancelBlenderInstall: () => call('blender:cancel'),
  removeBlender: () => call('blender:remove'),
  previewAssets: (text: string) => call('agent:previewAssets', { text }),
  // The field is spelled `toolUseId` here but `toolUseID` in the review methods. Because the
  // records use shorthand, renaming a parameter also renames the field that the handler reads.
  stopSubagent: (runId: string, toolUseId: string) => call('agent:stopSubagent', { runId, toolUseId }),
  stopChat: (chatId: string) => call('agent:stopChat', { chatId }),
  loadChatImage: (id: string) => call('agent:loadChatImage', { id }),
  getContextTokens: (sessionId: string) => call('agent:getContextTokens', { sessionId }),
  // The callback is handed to `on` directly and receives the payload as its only argument.
  onAgentEvent: (tell: (news: Pushes['agent:event']) => void) => on('agent:event', tell),
  onSnapshot: (tell: (news: Pushes['agent:snapshot']) => void) => on('agent:snapshot', tell),

  getPendingReview: (chatId: string) => call('agent:getPendingReview', { chatId }),
  // The options are spread beside the id, not nested: `approveReview('t1', { alwaysAllow: true })`
  // sends `{ toolUseID: 't1', alwaysAllow: true }`. Spreading undefined adds nothing, so without
  // options the id travels alone.
  approveReview: (toolUseID: string, opts?: ApproveReviewOptions) =>
    call('agent:approveReview', { toolUseID, ...opts }),
  discardPlanDraft: (chatId: string) => call('agent:discardPlanDraft', { chatId }),
  approvePlanDraft: (chatId: string) => call('agent:approvePlanDraft', { chatId }),
  getPlanMode: (chatId: string) => call('agent:getPlanMode', { chatId }),
  // This parameter `on` hides the wire's `on` inside the method; a subscription could not be made
  // in here.
  setPlanMode: (chatId: string, on: boolean) => call('agent:setPlanMode', { chatId, on }),
  rejectReview: (toolUseID: string, message?: string) => call('agent:rejectReview', { toolUseID, message }),
  rollbackLastEdit: () => call('agent:rollbackLastEdit'),
  // Takes the same list of runs as `rollbackToRuns`, so the page can ask with exactly the record
  // that it would then act on.
  checkRollback: (runIds: string[]) => call('agent:checkRollback', { runIds }),
  rollbackToRuns: (runIds: string[]) => call('agent:rollbackToRuns', { runIds }),
  hasApplyHistory: () => call('agent:hasApplyHistory'),
  listUndoableRuns: () => call('agent:listUndoableRuns'),
  exitStudioPlay: () => call('agent:exitStudioPlay'),
  selectScriptInStudio: (targetFile: string) => call('agent:selectScriptInStudio', { targetFile }),

  listChatPermissions: (chatId: string) => call('agent:listChatPermissions', { chatId }),
  // Names a single kind, whereas `setChatPermissions` below sends a list of kinds.
  revokeChatPermission: (chatId: string, kind: PermissionKind) => call('agent:revokeChatPermission', { chatId, kind }),
  setChatPermissions: (chatId: string, kinds: PermissionKind[]) => call('agent:setChatPermissions', { chatId, kinds }),
  getChatAllowAll: (chatId: string) => call('agent:getChatAllowAll', { chatId }),
  setChatAllowAll: (chatId: string, enabled: boolean) => call('agent:setChatAllowAll', { chatId, enabled }),
  forgetChatPermissions: (chatId: string) => call('agent:forgetChatPermissions', { chatId }),
  // Several old ids lead to one new id. The old ones come first, as in `projects.merge`, which
  // takes just one.
  rekeyProjectNotes: (fromProjectIds: string[], toProjectId: string) =>
    call('agent:rekeyProjectNotes', { fromProjectIds, toProjectId }),
  getMemoryEnabled: () => call('agent:getMemoryEnabled'),
  setMemoryEnabled: (enabled: boolean) => call('agent:setMemoryEnabled', { enabled }),
  getExternalMcp: () => call('agent:getExternalMcp'),
  setExternalMcp: (mode: ExternalMcpMode) => call('agent:setExternalMcp', { mode }),
  listMemory: (projectId: string) => call('agent:listMemory', { projectId }),
  writeMemory: (projectId: string, scope: MemoryScope, input: MemoryWriteInput) =>
    call('agent:writeMemory', { projectId, scope, input }),
  deleteMemory: (projectId: string, scope: MemoryScope, name: string) =>
    call('agent:deleteMemory', { projectId, scope, name }),
  getSkillsCatalog: () => call('agent:getSkillsCatalog'),
  getChatUserSkills: (chatKey: string) => call('agent:getChatUserSkills', { chatKey }),
  // The skill methods send `chatKey`, not the `chatId` of the chat methods; the two field names
  // are not interchangeable for the handlers.
  applyUserSkill: (chatKey: string, skillId: string) => call('agent:applyUserSkill', { chatKey, skillId }),
  clearUserSkill: (chatKey: string, skillId: string) => call('agent:clearUserSkill', { chatKey, skillId }),
  getPlaceCapabilities: (projectId: string, chatsProjectId?: string) =>
    call('agent:getPlaceCapabilities', { projectId, chatsProjectId }),
  // `skillId` may be null but not left out, so the caller has to say outright that there is none.
  // `chatsProjectId` stands last because it may be left out.
  setPlaceCapability: (projectId: string, skillId: string | null, chatsProjectId?: string) =>
    call('agent:setPlaceCapability', { projectId, skillId, chatsProjectId }),
  getUiScreenshotDataUrl: (screenshotId: string) => call('agent:getUiScreenshotDataUrl', { screenshotId }),
  getMotionFrameDataUrls: (motionId: string) => call('agent:getMotionFrameDataUrls', { motionId }),
  isStudioRunning: () => call('agent:isStudioRunning'),

  setApiKey: (key: string) => call('settings:setApiKey', { key }),
  getApiKeyStatus: () => call('settings:getApiKeyStatus'),
  getUsageStats: (range: UsageRange) => call('usage:get', { range }),

  listChatsByProject: (currentProjectId?: string) => call('chat:listByProject', { currentProjectId }),
  getChat: (chatId: string) => call('chat:get', { chatId }),
  // The caller builds the record itself: `createChat({ projectId: 'p', projectName: 'P' })`
  // arrives as exactly that one argument. Its type comes from the channel's own declaration, so
  // the two cannot drift apart.
  createChat: (input: Ask<'chat:create'>) => call('chat:create', input),
  appendChatMessage: (input: AppendMessageRequest) => call('chat:appendMessage', input),
  // Null is a value that the caller must state, while `resumeAt` may simply be missing.
  setAgentSessionId: (chatId: string, sessionId: string | null, resumeAt?: string) =>
    call('chat:setAgentSessionId', { chatId, sessionId, resumeAt }),
  setMessageChainUuid: (chatId: string, messageId: string, chainUuid: string) =>
    call('chat:setMessageChainUuid', { chatId, messageId, chainUuid }),
  setPlanStatuses: (chatId: string, messageId: string, statuses: PlanStepStatus[]) =>
    call('chat:setPlanStatuses', { chatId, messageId, statuses }),
  // The patch stays nested under `partial`, so its fields cannot collide with the two ids beside
  // it.
  setPlanDocument: (chatId: string, messageId: string, partial: PlanDocumentPatch) =>
    call('chat:setPlanDocument', { chatId, messageId, partial }),
  truncateChatFrom: (chatId: string, messageId: string, lasting?: LeftByUndo) =>
    call('chat:truncateFrom', { chatId, messageId, lasting }),
  deleteChat: (chatId: string) => call('chat:delete', { chatId }),
  renameChat: (input: Ask<'chat:rename'>) => call('chat:rename', input),
  areChatsUnsaved: () => call('chat:isUnsaved'),
  // The payload is a bare boolean, not a record.
  onChatsUnsaved: (tell: (isUnsaved: boolean) => void) => on('chat:unsavedChanged', tell),
  onChatRenamed: (tell: (news: Pushes['chat:renamed']) => void) => on('chat:renamed', tell),
  renameProject: (input: Ask<'chat:renameProject'>) => call('chat:renameProject', input),
  projects: {
    // The methods of this group are reached as `tesselyn.projects.list()` and so on; they use the
    // same wire as the rest.
    list: () => call('project:list'),
    create: (input: Ask<'project:create'>) => call('project:create', input),
    rename: (projectId: string, name: string) => call('project:rename', { projectId, name }),
    // Called `remove` on the page, but its channel is 'project:delete'.
    remove: (projectId: string) => call('project:delete', { projectId }),
    merge: (fromProjectId: string, toProjectId: string) => call('project:merge', { fromProjectId, toProjectId }),
    linkPlace: (projectId: string, place: PlaceLink) => call('project:linkPlace', { projectId, place }),
    unlinkPlace: (projectId: string, key: string) => call('project:unlinkPlace', { projectId, key }),
    resolvePlace: (input: ResolvePlaceRequest) => call('project:resolvePlace', input),
    // Belongs to the projects for the page, yet its channel is among those of the chats.
    moveChat: (input: Ask<'chat:move'>) => call('chat:move', input),
  },
  rekeyProject: (input: Ask<'chat:rekeyProject'>) => call('chat:rekeyProject', input),
  setChatUnread: (chatId: string, unread: boolean) => call('chat:setUnread', { chatId, unread }),
  setMessageDurationMs: (chatId: string, messageId: string, durationMs: number) =>
    call('chat:setMessageDurationMs', { chatId, messageId, durationMs }),

  // The only request whose values are not packed into one record.
  setTitleBarTheme: (theme: ChromeTheme, color?: string) =>
    raw.invoke('shell:setTitleBarTheme', theme, color) as Promise<void>,
  // The theme comes as a bare value, in the same type that `setTitleBarTheme` takes.
  onSystemThemeChange: (tell: (theme: ChromeTheme) => void) => on('shell:systemThemeChanged', tell),
  titleBarDoubleClick: () => call('shell:titleBarDoubleClick'),
  isFullScreen: () => call('shell:isFullScreen'),
  onFullScreenChange: (tell: (fullScreen: boolean) => void) => on('shell:fullScreenChanged', tell),
  completeOnboarding: () => call('shell:completeOnboarding'),
  ensureWorkingSize: () => call('shell:ensureWorkingSize'),
  resetOnboarding: () => call('shell:resetOnboarding'),
  saveDownload: (name: string, contents: string) => call('shell:saveDownload', { name, contents }),
  notifyNeedsInput: (input: NeedsInputNotice) => call('shell:notifyNeedsInput', input),
  attentionNeedsInput: () => call('shell:attentionNeedsInput'),
  // Both null and undefined are allowed and are passed on unchanged; telling them apart is left to
  // the handler.
  setFocusNeedsInputShortcut: (accelerator?: string | null) =>
    call('shell:setFocusNeedsInputShortcut', { accelerator }),
  onFocusChat: (tell: (chatId: string) => void) => on('shell:focusChat', tell),
  // The wrapper calls `tell` with nothing, so a callback never sees whatever the wire may deliver.
  // `onFocusChat` above needs its payload and therefore passes `tell` itself.
  onFocusNeedsInput: (tell: () => void) => on('shell:focusNeedsInput', () => tell()),
})

/**
 * Derived from the object above, so a method added, renamed or removed there changes the type for
 * its users at once.
 */
export type Tesselyn = ReturnType<typeof createTesselyn>
