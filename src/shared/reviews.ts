import type { AssetCard } from './assets.ts'
import type { NextStepTask, PlanDocument, PlanProgressUpdate, TodoItem } from './plans.ts'
import type { ShowResultValue } from './result-cards.ts'

export type PermissionKind = 'edit' | 'execute' | 'asset'

export interface ScriptEditOp {
  oldString: string
  newString: string
  replaceAll?: true
}

export interface AskedQuestion {
  id: string
  prompt: string
  options: { id: string; label: string }[]
  allowMultiple: boolean
}

export interface AskQuestionAnswer {
  questionId: string
  selectedOptionIds: string[]
  freeformText?: string
}

/** Luau that an action runs, such as the server's side of a playtest. */
export interface ActionScript {
  label: string
  code: string
}

/** The card of a tool call that waits for the user. */
export type ReviewRecord = { toolName: string } & (
  | {
      kind: 'edit'
      permission: 'edit'
      targetFile: string
      isCreate: boolean
      edits: ScriptEditOp[]
      oldSource: string
      newSource: string
      diff: string
    }
  | { kind: 'execute'; permission: 'execute'; code: string; description: string }
  | { kind: 'action'; permission: PermissionKind; title: string; detail: string; scripts?: ActionScript[] }
  | { kind: 'questions'; title?: string; questions: AskedQuestion[] }
  | { kind: 'plan-mode'; reason: string; autoAcceptAt: number; delayMs: number }
  | {
      kind: 'asset-pick'
      prompt: string
      candidates: AssetCard[]
      recommendedAssetId: number
      autoPickAt: number
      delayMs: number
    }
  | ({ kind: 'plan'; planId: string } & PlanDocument)
)

export type ReviewOf<Kind extends ReviewRecord['kind']> = Extract<ReviewRecord, { kind: Kind }>

export interface PendingReview {
  runId: string
  toolUseID: string
  review: ReviewRecord
}

export interface ApproveReviewOptions {
  alwaysAllow?: boolean
  answers?: AskQuestionAnswer[]
  planApproved?: boolean
  planFeedback?: string
}

/** `blocked` means that the user can try again once the cause is gone. */
export type ApproveReviewResult = { ok: true } | { ok: false; error: string; blocked?: boolean }

export type ReviewOutcome = 'approved' | 'rejected' | 'cancelled'

type PlanNews<Type extends string> = { type: Type; planId: string } & PlanDocument

/** What the agent core reports beside a run's own stream, on the same channel. */
export type ReviewEvent =
  | { type: 'review-requested'; toolUseID: string; review: ReviewRecord }
  | { type: 'review-resolved'; toolUseID: string; outcome: ReviewOutcome; reason?: 'disconnect' }
  | PlanNews<'plan-updated'>
  | PlanNews<'plan-needs-build'>
  | PlanNews<'plan-approved'>
  | { type: 'plan-discarded'; planId: string }
  | { type: 'plan-mode'; on: boolean }
  | ({ type: 'plan-progress' } & PlanProgressUpdate)
  | { type: 'checklist-set'; items: TodoItem[] }
  | { type: 'checklist-cleared' }
  | { type: 'tool-settled'; toolUseId: string }
  | { type: 'ui-screenshot'; label: string; screenshotId: string; mimeType: string }
  | { type: 'ui-motion'; label: string; motionId: string; frameCount: number }
  | { type: 'offer-action'; action: 'new_chat' | 'enable_3d' }
  | ({ type: 'show-result' } & ShowResultValue)
  | { type: 'suggest-next-steps'; tasks: NextStepTask[] }
