// The steps of a demonstration, each sent as the events of a real run. Their times go to the harness as they are.
import { CALL_PLAN_DISCARDED, CALL_REJECTED } from '../../../shared/chats.ts'
import type { PlanDocument, TodoItem } from '../../../shared/plans.ts'
import { STUDIO_SERVER, STUDIO_TOOL_NAMES } from '../../../shared/tool-names.ts'
import { chunksOf } from '../scripts/stage.ts'
import type { DemoHarness } from './harness.ts'
import type { ReviewedChange, ScriptChange } from './sources.ts'

/** A copy of the harness whose waits take `factor` times as long. */
export const scaled = (harness: DemoHarness, factor: number): DemoHarness => ({
  ...harness,
  sleep: (ms) => harness.sleep(ms * factor),
})

export async function streamBlock(
  { emit, sleep }: DemoHarness,
  kind: 'text' | 'thinking',
  text: string,
  chunkMs: number,
  wordsPerChunk: number,
) {
  const startedAt = Date.now()
  emit({ type: `${kind}-start` })
  for (const chunk of chunksOf(text, wordsPerChunk)) {
    emit({ type: `${kind}-delta`, text: chunk })
    await sleep(chunkMs)
  }
  emit(kind === 'text' ? { type: 'assistant-text', text } : { type: kind, text, durationMs: Date.now() - startedAt })
}

export const stream = (harness: DemoHarness, text: string, chunkMs: number, wordsPerChunk = 2) =>
  streamBlock(harness, 'text', text, chunkMs, wordsPerChunk)

/** The deltas of a thought that a film times by itself: two words each, and each ends with a space. */
export const thoughtDeltas = (text: string) => chunksOf(text, 2).map((chunk) => `${chunk.trimEnd()} `)

/** Starts a call of a Studio tool, named without its prefix. Returns the function that sends its result. */
export function startTool({ emit, nextToolUseId }: DemoHarness, name: string, input: object, parentToolUseId?: string) {
  const ids = { toolUseId: nextToolUseId(), ...(parentToolUseId && { parentToolUseId }) }
  emit({ type: 'tool-call', name: STUDIO_SERVER + name, input, ...ids })
  return (preview: string) => emit({ type: 'tool-result', isError: false, preview, ...ids })
}

export async function tool(
  harness: DemoHarness,
  name: string,
  input: object,
  resultMs: number,
  preview: string,
  pauseAfterMs = 250,
  parentToolUseId?: string,
) {
  const finish = startTool(harness, name, input, parentToolUseId)
  await harness.sleep(resultMs)
  finish(preview)
  if (pauseAfterMs > 0) await harness.sleep(pauseAfterMs)
}

/** The input of an `execute_luau` call in Edit mode. */
export const inEdit = (description: string, code: string) => ({ description, code, datamodel_type: 'Edit' })

/** Starts a subagent. Its `id` is the parent of its own calls. */
export function startSubagent({ emit, nextToolUseId }: DemoHarness, type: string, description: string, prompt: string) {
  const id = nextToolUseId()
  emit({ type: 'tool-call', name: 'Agent', input: { description, subagent_type: type, prompt }, toolUseId: id })
  return { id, report: (preview: string) => emit({ type: 'tool-result', isError: false, preview, toolUseId: id }) }
}

export async function showChecklist(harness: DemoHarness, items: TodoItem[], pauseAfterMs: number) {
  const finish = startTool(harness, 'task_list', { items })
  harness.emit({ type: 'checklist-set', items })
  finish(`ok ${items.length}`)
  await harness.sleep(pauseAfterMs)
}

/** Starts an `edit_script` call. Returns the function that sends its result. */
function startEdit({ emit }: DemoHarness, change: ScriptChange, toolUseId: string) {
  const { targetFile, className, edits, added, removed } = change
  const input = { target_file: targetFile, ...(className && { class_name: className }), edits }
  emit({ type: 'tool-call', name: STUDIO_TOOL_NAMES.editScript, input, toolUseId })

  const editCount = edits.length
  const applied = `Applied ${editCount} ${editCount === 1 ? 'edit' : 'edits'} to ${targetFile}`
  const success = {
    preview: className ? `Created ${targetFile}` : applied,
    diffStat: { targetFile, added, removed, editCount },
  }
  return (isApproved: boolean) =>
    emit({
      type: 'tool-result',
      isError: !isApproved,
      toolUseId,
      ...(isApproved ? success : { preview: CALL_REJECTED }),
    })
}

/** Creates or edits a script without a review. */
export async function applyChange(harness: DemoHarness, change: ScriptChange, resultMs: number, pauseAfterMs = 0) {
  const finish = startEdit(harness, change, harness.nextToolUseId())
  await harness.sleep(resultMs)
  finish(true)
  if (pauseAfterMs > 0) await harness.sleep(pauseAfterMs)
}

interface ReviewOptions {
  /** From the user's answer to the result. */
  resultMs?: number
  /** Of a call whose input was announced earlier. */
  toolUseId?: string
  onAnswer?(): void
}

/** Creates or edits a script under review. Resolves to whether the user approved. */
export async function reviewChange(
  harness: DemoHarness,
  change: ReviewedChange,
  { resultMs = 0, toolUseId = harness.nextToolUseId(), onAnswer }: ReviewOptions = {},
) {
  const { targetFile, className, edits, oldSource, newSource } = change
  const finish = startEdit(harness, change, toolUseId)
  const isApproved = await harness.requestEditReview(
    {
      kind: 'edit',
      permission: 'edit',
      toolName: STUDIO_TOOL_NAMES.editScript,
      targetFile,
      isCreate: className !== undefined,
      edits: edits.map((edit) => ({ oldString: edit.old_string, newString: edit.new_string })),
      oldSource,
      newSource,
      diff: '',
    },
    toolUseId,
  )
  onAnswer?.()
  if (resultMs > 0) await harness.sleep(resultMs)
  finish(isApproved)
  return isApproved
}

/** Proposes the plan and waits for its review. Resolves to false when the run must end without building it. */
export async function reviewPlan(harness: DemoHarness, plan: PlanDocument & { planId: string }, toolUseId: string) {
  const { emit } = harness
  const toolName = STUDIO_TOOL_NAMES.proposePlan
  emit({ type: 'tool-call', name: toolName, input: { summary: plan.planSummary }, toolUseId })
  emit({ type: 'plan-updated', ...plan })
  const isApproved = await harness.requestEditReview({ kind: 'plan', toolName, ...plan }, toolUseId)
  emit({
    type: 'tool-result',
    isError: !isApproved,
    preview: isApproved ? 'Plan approved' : CALL_PLAN_DISCARDED,
    toolUseId,
  })
  if (isApproved) {
    harness.setPlanMode(false)
    emit({ type: 'plan-approved', ...plan })
  } else {
    emit({ type: 'plan-discarded', planId: plan.planId })
    await stream(harness, "I'll revise the plan with you.", 60)
  }
  return isApproved
}
