/*
 * Recognises Luau code that assigns a script's source or calls a source-editing method, by
 * matching patterns on text whose comments and strings are blanked.
 */
import { blankComments, blankCommentsAndStrings } from '../../studio/luau.ts'

export const EXECUTE_SOURCE_WRITE_DENIAL =
  "execute_luau cannot write a script's source (Script.Source = ..., UpdateSourceAsync, EditTextAsync). Script bodies go through edit_script so they get the syntax check, the review diff, a read-back and rollback: use edit_script with class_name set and an empty old_string to create a script (target_file is its path), or old_string/new_string pairs to change one. execute_luau is still the tool for everything else, such as creating or reparenting the instance."

/**
 * The lookahead lets comparisons pass: in `door.Source == old`, the first `=` is followed by
 * another.
 */
const DOT_SOURCE_WRITE = /\.\s*Source\s*(?:\.\.|\+)?=(?!=)/
const INDEX_SOURCE_WRITE = /\[\s*(["'])Source\1\s*\]\s*(?:\.\.|\+)?=(?!=)/
const SOURCE_API = /[:.]\s*(?:UpdateSourceAsync|EditTextAsync)\b/

/** Script bodies belong to edit_script, whose changes are checked, shown to the user and undone. */
export function writesScriptSource(code: string): boolean {
  // The index pattern needs its quoted key, so it gets text with only the comments blanked.
  const bare = blankCommentsAndStrings(code)
  return DOT_SOURCE_WRITE.test(bare) || SOURCE_API.test(bare) || INDEX_SOURCE_WRITE.test(blankComments(code))
}
