import { isRecord, textOf } from '../../../shared/outside-data.ts'
import type { ScriptEditOp } from '../../../shared/reviews.ts'
import type { ScriptEditRequest } from '../../studio/script-edits.ts'

/** The input of edit_script as the model sends it. */
export function readScriptEdit(input: Record<string, unknown>): ScriptEditRequest {
  const edits = Array.isArray(input.edits) ? input.edits.filter(isRecord) : []
  const className = textOf(input.class_name)
  return {
    targetFile: textOf(input.target_file),
    edits: edits.map(
      (edit): ScriptEditOp => ({
        oldString: textOf(edit.old_string),
        newString: textOf(edit.new_string),
        ...(edit.replace_all === true && { replaceAll: true }),
      }),
    ),
    ...(className && { create: { className } }),
  }
}
