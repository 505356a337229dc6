/*
 * Types the traffic between the page and the main process in three maps: requests that get an
 * answer, messages that get none, and pushes that the main process sends unasked. The types at the
 * end derive channel names, arguments and answers from these maps, so an entry is written once. A
 * run crosses two of them: 'agent:run' answers with a `runId`, and the run's events then come as
 * 'agent:event' pushes whose envelopes name that run. The language server's traffic uses a message
 * one way and a push the other. All of this is erased at run time, so nothing here checks the data
 * that really arrives.
 */
import type { AgentEventEnvelope, JoinedRun, RunRequest } from './agent-events.ts'
import type { AssetCard, AudioClip } from './assets.ts'
import type { BlenderInstallState } from './blender.ts'
import type {
  AppendMessageRequest,
  ChatFields,
  ChatGroup,
  ChatRecord,
  LeftByUndo,
  PlaceLink,
  PlanDocumentPatch,
  ProjectRecord,
  ResolvePlaceRequest,
} from './chats.ts'
import type { MemoryListing, MemoryScope, MemoryWriteInput } from './memory.ts'
import type { Outcome } from './outcome.ts'
import type { ExternalMcpMode, ExternalMcpStatus } from './outside-mcp.ts'
import type { PlanStepStatus } from './plans.ts'
import type { ApproveReviewOptions, ApproveReviewResult, PendingReview, PermissionKind } from './reviews.ts'
import type { SkillsCatalog } from './skills.ts'
import type {
  AccountActionResult,
  AccountSnapshot,
  ActionResult,
  AuthState,
  ChangelogSnapshot,
  ConsentState,
  FeedbackSubmission,
  MeRecord,
  OnboardingReport,
  OpsNotice,
  RendererApplyResult,
  RendererErrorPayload,
  StackInfo,
  UpdateCheckResult,
  UpdateStatuses,
} from './stack.ts'
import type { AgentSnapshot } from './studio.ts'
import type { UsageRange, UsageSummary } from './usage.ts'

/**
 * Pushed on 'shell:systemThemeChanged'. The request 'shell:setTitleBarTheme' types its theme as a
 * plain string, so the compiler does not hold that value to these two.
 */
export type ChromeTheme = 'dark' | 'light'

/** A chat that waits for the user, as the system's notification tells it. */
export interface NeedsInputNotice {
  /**
   * Ties the notice to one chat. 'shell:attentionNeedsInput' has no argument and so cannot say
   * which chat is waiting.
   */
  chatId: string
  title: string
  body: string
}

/** Every question that the page may ask of the main process, by channel. */
export interface Requests {
  'agent:connect': () => AgentSnapshot
  'agent:run': (ask: RunRequest) => { runId: string }
  'agent:stop': (ask: { runId?: string }) => { stopped: boolean }
  'agent:stopChat': (ask: { chatId: string }) => { stopped: boolean }
  'agent:injectMessage': (ask: { runId: string; text: string; interrupt?: boolean; messageId?: string }) => {
    /**
     * Not a sign that the model has read the message. That comes later in the run's stream, as a
     * 'user-message-consumed' event that lists message ids, and one event may name several of
     * them.
     */
    injected: boolean
  }
  'agent:listRunningChats': () => string[]
  /** From its answer on, the asking page stores the events of the chat's run. */
  'agent:joinRun': (ask: { chatId: string }) => JoinedRun | undefined
  'agent:getContextTokens': (ask: { sessionId: string }) => { tokens?: number }
  'agent:stopSubagent': (ask: { runId: string; toolUseId: string }) => { stopped: boolean }
  'agent:saveChatImage': (ask: { data: string; mimeType: string }) => Outcome<{ id: string; mimeType: string }>
  'agent:loadChatImage': (ask: { id: string }) => { ok: true; mimeType: string; data: string } | { ok: false }
  'agent:getUiScreenshotDataUrl': (ask: { screenshotId: string }) => string | null
  'agent:getMotionFrameDataUrls': (ask: { motionId: string }) => string[] | null
  'agent:loadAudioClip': (ask: { assetId: number }) => AudioClip
  'agent:previewAssets': (ask: { text: string }) => { assets: AssetCard[] }
  'agent:getPendingReview': (ask: { chatId: string }) => PendingReview | undefined
  'agent:approveReview': (ask: { toolUseID: string } & ApproveReviewOptions) => ApproveReviewResult
  'agent:rejectReview': (ask: { toolUseID: string; message?: string }) => void
  'agent:holdAssetPick': (ask: { toolUseID: string; hold: boolean }) => { ok: boolean }
  'agent:discardPlanDraft': (ask: { chatId: string }) => void
  'agent:approvePlanDraft': (ask: { chatId: string }) => ApproveReviewResult
  'agent:getPlanMode': (ask: { chatId: string }) => boolean
  'agent:setPlanMode': (ask: { chatId: string; on: boolean }) => boolean
  'agent:exitStudioPlay': () => Outcome
  'agent:selectScriptInStudio': (ask: { targetFile: string }) => Outcome
  'agent:rollbackLastEdit': () => Outcome
  /** Whether all script edits of these runs can be taken back now, and what stands in the way. */
  'agent:checkRollback': (ask: { runIds: string[] }) => Outcome
  'agent:rollbackToRuns': (ask: { runIds: string[] }) => { ok: boolean; rolledBack: number; error?: string }
  'agent:hasApplyHistory': () => boolean
  /** The runs whose script edits can all be taken back. */
  'agent:listUndoableRuns': () => string[]
  'agent:listChatPermissions': (ask: { chatId: string }) => PermissionKind[]
  'agent:revokeChatPermission': (ask: { chatId: string; kind: PermissionKind }) => PermissionKind[]
  'agent:setChatPermissions': (ask: { chatId: string; kinds: PermissionKind[] }) => PermissionKind[]
  'agent:getChatAllowAll': (ask: { chatId: string }) => boolean
  'agent:setChatAllowAll': (ask: { chatId: string; enabled: boolean }) => boolean
  'agent:forgetChatPermissions': (ask: { chatId: string }) => void
  'agent:getMemoryEnabled': () => boolean
  'agent:setMemoryEnabled': (ask: { enabled: boolean }) => boolean
  'agent:listMemory': (ask: { projectId: string }) => MemoryListing
  'agent:writeMemory': (ask: { projectId: string; scope: MemoryScope; input: MemoryWriteInput }) => Outcome
  'agent:deleteMemory': (ask: { projectId: string; scope: MemoryScope; name: string }) => Outcome
  'agent:rekeyProjectNotes': (ask: { fromProjectIds: string[]; toProjectId: string }) => number
  'agent:getSkillsCatalog': () => SkillsCatalog
  'agent:getChatUserSkills': (ask: { chatKey: string }) => string[]
  'agent:applyUserSkill': (ask: { chatKey: string; skillId: string }) => Outcome
  'agent:clearUserSkill': (ask: { chatKey: string; skillId: string }) => Outcome
  'agent:getPlaceCapabilities': (ask: { projectId: string; chatsProjectId?: string }) => string[]
  'agent:setPlaceCapability': (ask: { projectId: string; skillId: string | null; chatsProjectId?: string }) => Outcome
  'agent:isStudioRunning': () => boolean
  'agent:getExternalMcp': () => ExternalMcpStatus
  'agent:setExternalMcp': (ask: { mode: ExternalMcpMode }) => ExternalMcpStatus

  'blender:state': () => BlenderInstallState
  'blender:install': () => BlenderInstallState
  'blender:cancel': () => BlenderInstallState
  'blender:remove': () => BlenderInstallState

  'settings:setApiKey': (ask: { key: string }) => Outcome
  /** `lastsUntilQuit`: the key could not be encrypted, so it is only in memory. */
  'settings:getApiKeyStatus': () => { hasStoredKey: boolean; envKeyActive: boolean; lastsUntilQuit?: boolean }
  'usage:get': (ask: { range: UsageRange }) => UsageSummary

  'chat:listByProject': (ask: { currentProjectId?: string }) => ChatGroup[]
  /** True while chats cannot be written to the disk. */
  'chat:isUnsaved': () => boolean
  'chat:get': (ask: { chatId: string }) => ChatRecord | undefined
  'chat:create': (ask: { projectId: string; projectName: string; placeKey?: string; placeName?: string }) => ChatRecord
  /** Returns the chat with only the message that was stored. */
  'chat:appendMessage': (ask: AppendMessageRequest) => ChatRecord | undefined
  'chat:setAgentSessionId': (ask: {
    chatId: string
    /**
     * Has to be given in each request: null stands for no session, and leaving the key out does
     * not compile. The chat's own `agentSessionId` is optional and has no null, so the two forms
     * of "none" must not be mixed up when a value is passed from one to the other.
     */
    sessionId: string | null
    /**
     * A chain entry of the session, as in the chat's `agentResumeAt` and the `resumeAt` of a run's
     * request. It matters when the session holds more than the chat shows, because the next run
     * then has to go on from this entry and not from the session's end.
     */
    resumeAt?: string
  }) => ChatFields | undefined
  'chat:setMessageChainUuid': (ask: { chatId: string; messageId: string; chainUuid: string }) => ChatFields | undefined
  'chat:setPlanStatuses': (ask: {
    chatId: string
    messageId: string
    /**
     * Has the type of the message's `planStatuses`, so it is a list even when one step has
     * changed. The request has no field of its own that picks out a single step.
     */
    statuses: PlanStepStatus[]
  }) => ChatFields | undefined
  'chat:setPlanDocument': (ask: {
    chatId: string
    messageId: string
    /**
     * Each field may be left out, so `{ planStatus: 'approved' }` is a full patch, and so is an
     * empty record. Beside the parts of the plan's document it takes only `planStatuses` and
     * `planStatus`; other extras of a message, such as `durationMs`, do not belong to its type.
     */
    partial: PlanDocumentPatch
  }) => ChatFields | undefined
  /** `lasting` are the calls among the dropped messages whose changes are, or may be, still in the place. */
  'chat:truncateFrom': (ask: { chatId: string; messageId: string; lasting?: LeftByUndo }) => ChatFields | undefined
  'chat:delete': (ask: { chatId: string }) => boolean
  'chat:rename': (ask: { chatId: string; title: string }) => ChatFields | undefined
  'chat:renameProject': (ask: { projectId: string; projectName: string }) => number
  'chat:rekeyProject': (ask: { fromProjectIds: string[]; toProjectId: string; projectName: string }) => number
  'chat:setUnread': (ask: { chatId: string; unread: boolean }) => ChatFields | undefined
  'chat:setMessageDurationMs': (ask: {
    chatId: string
    messageId: string
    /**
     * In milliseconds, like the message's field of the same name. The answer is the chat without
     * its messages, so the page cannot read the changed row from it.
     */
    durationMs: number
  }) => ChatFields | undefined
  'chat:move': (ask: { chatId: string; projectId: string; projectName: string }) => boolean

  'project:list': () => ProjectRecord[]
  'project:create': (ask: { name: string; place?: PlaceLink }) => ProjectRecord
  'project:rename': (ask: { projectId: string; name: string }) => ProjectRecord | undefined
  'project:delete': (ask: { projectId: string }) => boolean
  'project:merge': (ask: { fromProjectId: string; toProjectId: string }) => ProjectRecord | undefined
  'project:linkPlace': (ask: { projectId: string; place: PlaceLink }) => ProjectRecord | undefined
  'project:unlinkPlace': (ask: { projectId: string; key: string }) => ProjectRecord | undefined
  'project:resolvePlace': (ask: ResolvePlaceRequest) => { project: ProjectRecord | null; created: boolean }

  /** Its two values travel as two arguments, not as one record. */
  'shell:setTitleBarTheme': (ask: [theme: string, color: string | undefined]) => void
  'shell:titleBarDoubleClick': () => void
  'shell:isFullScreen': () => boolean
  'shell:completeOnboarding': () => void
  'shell:ensureWorkingSize': () => void
  'shell:resetOnboarding': () => void
  /** Saves a text among the user's downloads. */
  'shell:saveDownload': (ask: { name: string; contents: string }) => Outcome<{ path: string }>
  'shell:notifyNeedsInput': (ask: NeedsInputNotice) => void
  'shell:attentionNeedsInput': () => void
  'shell:setFocusNeedsInputShortcut': (ask: { accelerator?: string | null }) => { ok: boolean }

  'stack:getInfo': () => StackInfo
  'stack:getAuthState': () => AuthState
  'stack:signIn': () => AccountActionResult
  'stack:cancelSignIn': () => void
  'stack:signOut': () => void
  'stack:startAccountPortal': (ask?: { mode?: 'roblox' }) => AccountActionResult
  'stack:syncIdentity': () => AccountActionResult & { me: MeRecord | null }
  'stack:submitFeedback': (ask: FeedbackSubmission) => AccountActionResult
  'stack:getAccount': (ask?: { refresh?: boolean; force?: boolean }) => AccountSnapshot
  'stack:getConsent': () => ConsentState
  'stack:setConsent': (ask: Partial<ConsentState>) => ConsentState
  'stack:getUpdateStatus': () => UpdateStatuses
  'stack:reportRendererError': (ask: RendererErrorPayload) => void
  'stack:reportOnboarding': (ask: OnboardingReport) => void
  'stack:setBusy': (ask: { busy: boolean }) => void
  'stack:applyRendererUpdate': () => RendererApplyResult
  'stack:openExternalUrl': (ask: string) => ActionResult
  'stack:restartToUpdate': () => ActionResult
  'stack:checkForUpdates': () => UpdateCheckResult
  'stack:getChangelog': (ask?: { force?: boolean }) => ChangelogSnapshot
  'stack:getOpsNotice': () => OpsNotice
  'updates:rendererMounted': () => void

  'lsp:start': () => { ok: true }
}

/** One JSON-RPC message of the language server's protocol. */
export type LspMessage = Record<string, unknown>

/** What the page sends without waiting for an answer. */
export interface Messages {
  'lsp:toServer': LspMessage
}

/** What the main process sends to the page by itself. */
export interface Pushes {
  'agent:event': AgentEventEnvelope
  'agent:snapshot': AgentSnapshot
  'chat:unsavedChanged': boolean
  'chat:renamed': { chatId: string; title: string }
  'shell:systemThemeChanged': ChromeTheme
  'shell:fullScreenChanged': boolean
  'shell:focusChat': string
  'shell:focusNeedsInput': undefined
  'stack:authChanged': AuthState
  'stack:updateStatus': UpdateStatuses
  'stack:opsNotice': OpsNotice
  'lsp:fromServer': LspMessage
  'lsp:restarted': undefined
}

/**
 * Follows the keys of `Requests`: a channel added there is accepted here at once, and a misspelt
 * name fails to compile wherever this type is asked for.
 */
export type RequestChannel = keyof Requests
/**
 * Kept apart from `RequestChannel`, since a push has a payload but no answer. A name from one map
 * does not pass where the other is expected.
 */
export type PushChannel = keyof Pushes
/**
 * Takes the first parameter alone, so a second one in an entry of `Requests` would be lost without
 * an error. That is why 'shell:setTitleBarTheme' packs its two values into one tuple. For
 * 'agent:stop' this gives `{ runId?: string }`, for 'agent:connect', which has no parameter,
 * undefined, and for 'stack:getAccount', whose parameter is optional, the record or undefined.
 */
export type Ask<Channel extends RequestChannel> = Parameters<Requests[Channel]>[0]
/**
 * The plain value, not a promise of it: 'agent:run' gives `{ runId: string }`. Code that delivers
 * the answer asynchronously has to add the `Promise` itself. Where an entry returns undefined or
 * null beside its record, as 'chat:get' does with undefined, that stays in the type, and the
 * caller has to deal with it.
 */
export type Answer<Channel extends RequestChannel> = ReturnType<Requests[Channel]>
