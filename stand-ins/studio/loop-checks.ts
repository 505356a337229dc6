/**
 * Luau here cannot be interrupted from outside, so every loop gets a call that ends it when it takes too long, as
 * Studio does. The check stands on the loop's own line: errors keep their line numbers.
 */

export const CHECK = '__check'

/** Comments, strings and words: all that can hold or look like a loop. */
const TOKEN =
  /--\[(=*)\[[\s\S]*?\]\1\]|--[^\n]*|\[(=*)\[[\s\S]*?\]\2\]|"(?:\\[\s\S]|[^"\\])*"|'(?:\\[\s\S]|[^'\\])*'|`|\w+|[{}]/g

/** The source as the body of a function that gets the check, ready to be compiled. */
export function withLoopChecks(source: string): string {
  let checked = ''
  let copied = 0
  // Code stands again inside the braces of an interpolated string; each level counts its open braces.
  const levels: number[] = []
  TOKEN.lastIndex = 0
  for (let token = TOKEN.exec(source); token; token = TOKEN.exec(source)) {
    const [text] = token
    const end = token.index + text.length
    if (text === 'do' || text === 'repeat') {
      checked += `${source.slice(copied, end)} ${CHECK}() `
      copied = end
    } else if (text === '`') {
      TOKEN.lastIndex = skipLiteral(source, end, levels)
    } else if (levels.length > 0 && text === '{') {
      levels.push((levels.pop() ?? 0) + 1)
    } else if (levels.length > 0 && text === '}') {
      const open = levels.pop() ?? 0
      if (open > 0) levels.push(open - 1)
      else TOKEN.lastIndex = skipLiteral(source, end, levels)
    }
  }
  return `local ${CHECK} = ... return function(...) ${checked}${source.slice(copied)}\nend`
}

/** Goes on behind the literal part of an interpolated string, which ends with the string or with the next brace. */
function skipLiteral(source: string, from: number, levels: number[]): number {
  const literal = /(?:\\[\s\S]|[^`{\\])*/y
  literal.lastIndex = from
  literal.exec(source)
  const end = literal.lastIndex
  if (source[end] === '{') levels.push(0)
  return end + 1
}
