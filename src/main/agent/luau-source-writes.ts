export const EXECUTE_SOURCE_WRITE_DENIAL =
  "execute_luau cannot write a script's source (Script.Source = ..., UpdateSourceAsync, EditTextAsync). Script bodies go through edit_script so they get the syntax check, the review diff, a read-back and rollback: use edit_script with class_name set and an empty old_string to create a script (target_file is its path), or old_string/new_string pairs to change one. execute_luau is still the tool for everything else, such as creating or reparenting the instance."

const LONG_BRACKET = /\[(=*)\[/y
const QUOTED = /(["'`])((?:\\[\s\S]|(?!\1)[^\\\n])*)\1?/y
const LINE_COMMENT = /--[^\n]*/y

const blanks = (text: string) => text.replace(/[^\n]/g, ' ')

/** The code with its comments, and on request what its strings say, turned into blanks. Positions stay as they were. */
export function blank(code: string, blankStrings: boolean): string {
  const take = (pattern: RegExp, at: number) => {
    pattern.lastIndex = at
    return pattern.exec(code)
  }
  const endOfLong = (open: RegExpExecArray) => {
    const close = code.indexOf(`]${open[1]}]`, open.index + open[0].length)
    return close < 0 ? code.length : close + open[0].length
  }

  let result = ''
  let at = 0
  while (at < code.length) {
    const isComment = code.startsWith('--', at)
    const long = take(LONG_BRACKET, isComment ? at + 2 : at)
    if (long) {
      const text = code.slice(at, endOfLong(long))
      result += isComment || blankStrings ? blanks(text) : text
      at += text.length
      continue
    }
    const short = take(isComment ? LINE_COMMENT : QUOTED, at)
    if (short) {
      const [text, quote = '', said = ''] = short
      if (isComment) result += blanks(text)
      else result += blankStrings ? quote + blanks(said) + text.slice(1 + said.length) : text
      at += text.length
      continue
    }
    result += code[at]
    at += 1
  }
  return result
}

const DOT_SOURCE_WRITE = /\.\s*Source\s*(?:\.\.|\+)?=(?!=)/
const INDEX_SOURCE_WRITE = /\[\s*(["'])Source\1\s*\]\s*(?:\.\.|\+)?=(?!=)/
const SOURCE_API = /[:.]\s*(?:UpdateSourceAsync|EditTextAsync)\b/

/** Script bodies belong to edit_script, whose changes are checked, shown to the user and undone. */
export function writesScriptSource(code: string): boolean {
  const bare = blank(code, true)
  return DOT_SOURCE_WRITE.test(bare) || SOURCE_API.test(bare) || INDEX_SOURCE_WRITE.test(blank(code, false))
}
