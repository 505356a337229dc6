import type { PermissionResult } from '@anthropic-ai/claude-agent-sdk'
import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { textOf } from '../../../shared/outside-data.ts'
import type { PermissionKind, ReviewRecord } from '../../../shared/reviews.ts'
import {
  ALWAYS_REVIEW_TOOL_NAMES,
  FIRST_CALL_REVIEW_TOOL_NAMES,
  MUTATING_TOOL_KINDS,
  STUDIO_TOOL_NAMES,
} from '../../../shared/tool-names.ts'
import { checkLuau, formatDiagnostics, hasBlockingErrors } from '../../lsp/luau-validation.ts'
import type { StudioLink } from '../../studio/client.ts'
import { toSentPairs } from '../../studio/edit-splice.ts'
import { proposeScriptEdit } from '../../studio/script-edits.ts'
import { linkToWindow } from '../../studio/studio-windows.ts'
import { readScriptEdit } from '../../tools/scripts/script-edit-input.ts'
import { allow, type CoreState, deny, denyFaulty, runStopped, type ToolCall } from '../core-state.ts'
import { actionScripts, actionTitle, formatActionDetail } from './action-cards.ts'
import { type Acceptance, type Cards, rejectedByUser } from './cards.ts'
import type { PermissionStore } from './permissions.ts'
import type { PlanMode } from './plan-mode.ts'
import { PLAY_CONFLICT, type PlayOwnership } from './play-ownership.ts'

const PLAY_STARTED_MEANWHILE =
  'Play mode was started by another chat while this was waiting for approval. Reject this one, or stop it there first.'

export interface ReviewGateOptions {
  state: CoreState
  cards: Cards
  permissions: Pick<PermissionStore, 'isAllowed' | 'grant' | 'isToolApproved' | 'noteToolApproval'>
  play: PlayOwnership
  planMode: Pick<PlanMode, 'objection'>
  validate?: typeof checkLuau
}

interface Proposed {
  review: ReviewRecord
  /** What runs in place of the model's own input when the user says yes. */
  approvedInput?(): ToolCall['input']
}

/** Every call that changes the place, the published game or the user's account passes here before it runs. */
export function createReviewGate(options: ReviewGateOptions) {
  const { state, cards, permissions, play, planMode, validate = checkLuau } = options

  async function checkSyntax(source: string, lead: string): Promise<Outcome> {
    const validation = await validate(source)
    if (!hasBlockingErrors(validation)) return { ok: true }
    return refuse(`${lead} SYNTAX errors:\n${formatDiagnostics(validation.syntaxErrors)}`)
  }

  async function editRecord(studio: StudioLink, input: ToolCall['input']): Promise<Outcome<Proposed>> {
    const proposed = await proposeScriptEdit(studio, readScriptEdit(input))
    if (!proposed.ok) return proposed
    const { targetFile, edits, create, oldSource, newSource, diff } = proposed.proposal
    const checked = await checkSyntax(newSource, 'this edit introduces')
    if (!checked.ok) return checked
    const review = {
      kind: 'edit',
      permission: 'edit',
      targetFile,
      isCreate: !!create,
      edits,
      oldSource,
      newSource,
      diff,
    } as const
    // "Replace all" means the occurrences on the card. The script may hold more by the time it is written.
    const approvedInput = () =>
      edits.some(({ replaceAll }) => replaceAll) ? { ...input, edits: toSentPairs(oldSource, edits) } : input
    return { ok: true, review: { toolName: STUDIO_TOOL_NAMES.editScript, ...review }, approvedInput }
  }

  async function recordOf(
    studio: StudioLink,
    { name, input }: ToolCall,
    permission: PermissionKind,
  ): Promise<Outcome<Proposed>> {
    if (name === STUDIO_TOOL_NAMES.editScript) return editRecord(studio, input)
    if (name === STUDIO_TOOL_NAMES.executeLuau) {
      const code = textOf(input.code)
      if (!code.trim()) return refuse('code must be non-empty')
      const checked = await checkSyntax(code, 'the code has')
      if (!checked.ok) return checked
      const description = textOf(input.description)
      return { ok: true, review: { toolName: name, kind: 'execute', permission: 'execute', code, description } }
    }
    const title = actionTitle(name, input)
    const detail = formatActionDetail(name, input)
    const scripts = actionScripts(input)
    return {
      ok: true,
      review: { toolName: name, kind: 'action', permission, title, detail, ...(scripts.length > 0 && { scripts }) },
    }
  }

  /** Whether the call needs no card. */
  async function isCovered({ run, name }: ToolCall, permission: PermissionKind): Promise<boolean> {
    const { chatId } = run
    if (ALWAYS_REVIEW_TOOL_NAMES.has(name)) return false
    if (FIRST_CALL_REVIEW_TOOL_NAMES.has(name)) {
      const isApproved = chatId && (await permissions.isToolApproved(chatId, name))
      if (!isApproved) return false
    }
    return (!chatId && run.allowAll) || permissions.isAllowed(chatId, permission)
  }

  /** Keeps what the user's approval of a call allows for the later ones of its chat. */
  async function keepPermission({ run, name }: ToolCall, permission: PermissionKind, alwaysAllow = false) {
    const { chatId } = run
    if (!chatId || ALWAYS_REVIEW_TOOL_NAMES.has(name)) return
    if (FIRST_CALL_REVIEW_TOOL_NAMES.has(name)) await permissions.noteToolApproval(chatId, name)
    if (alwaysAllow) await permissions.grant(chatId, permission)
  }

  async function decide(call: ToolCall): Promise<PermissionResult> {
    const { run, name, input, toolUseId } = call
    const { studio } = state
    if (!studio) return deny('not connected')
    const permission = MUTATING_TOOL_KINDS.get(name)
    if (!permission) return deny(`${name} is not a reviewable action`)
    await play.whenStopped(call.signal)
    if (play.playModeConflict(run, name)) return deny(PLAY_CONFLICT)

    // Worked out before the permission is asked for: an edit that cannot succeed reaches neither Studio nor the user.
    const record = await recordOf(linkToWindow(studio, run.windowId, run.abort.signal), call, permission)
    if (!record.ok) return denyFaulty(record.error)
    const covered = await isCovered(call, permission)

    // The run, Play or plan mode may have changed during these waits.
    if (state.runGone(run, call.signal)) return runStopped()
    if (play.playModeConflict(run, name)) return deny(PLAY_CONFLICT)
    const objection = planMode.objection(run.planKey)
    if (objection) return deny(objection)

    const claimPlay = () => play.markPlayModeIfNeeded(run, name, input)
    if (covered) {
      claimPlay()
      state.account((hooks) => hooks.onReviewOutcome(run.id, toolUseId, 'auto'))
      return allow(input)
    }
    return cards.waitForReview(call, {
      review: record.review,
      windowId: run.windowId,
      beforeAccept: () => play.whenStopped(call.signal),
      accept: (): Acceptance =>
        play.playModeConflict(run, name)
          ? { ok: false, error: PLAY_STARTED_MEANWHILE, blocked: true }
          : { ok: true, decision: allow(record.approvedInput?.() ?? input), whenSettled: claimPlay },
      decline: rejectedByUser,
      keepPermission: ({ alwaysAllow }) => keepPermission(call, permission, alwaysAllow),
    })
  }

  return {
    /** Lets the call run under a standing permission, else holds it until the user decides. */
    reviewMutatingCall: (call: ToolCall): Promise<PermissionResult> => cards.inTurn(call, () => decide(call)),

    /** After permissions were widened: approves the waiting calls that need no question any more. */
    async releaseParkedReviews() {
      for (const { call, card } of cards.list()) {
        const { review } = card
        const needsNoCard = async () => 'permission' in review && isCovered(call, review.permission)
        if (await needsNoCard()) await cards.approveReview(call.toolUseId, {}, needsNoCard)
      }
    },
  }
}

export type ReviewGate = ReturnType<typeof createReviewGate>
