/** In this order: comments, strings, names and numbers, operators and all other signs. */
const TOKENS = new RegExp(
  [
    /--\[(?<comment>=*)\[.*?\]\k<comment>\]|--[^\n]*/,
    /\[(?<long>=*)\[.*?\]\k<long>\]|(?<quote>["'`])(?:\\.|(?!\k<quote>)[^\\])*\k<quote>/,
    /[a-z_]\w*|\.?\d[\w.]*/,
    /[=~<>]=|(?:\/\/|\.\.|[-+*/%^])=|\.{2,3}|\S/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gis',
)
const STRING = '""'
/** A string with values in it, none of which has braces or such a string of its own. */
const INTERPOLATED = /^`(?:[^{}]|\{(?:[^{}"'`]|"[^"{}]*"|'[^'{}]*')*\})*`$/
const NOT_UNDERSTOOD = '`'

const ASSIGNMENT = /^(?:\/\/|\.\.|[-+*/%^])?=$/
const OPENED_BY: Partial<Record<string, string>> = { ')': '(', ']': '[', '}': '{' }
/** What can begin the arguments of a call: f(1), f"name", f{ 1 }. */
const ARGUMENTS = ['(', '{', STRING]
const KEYWORD = /^(?:and|do|else|elseif|function|if|in|not|or|repeat|return|then|until|while)$/

const READING_METHOD =
  /^(?:(?:Get|Find|Is)(?![a-z])\w*|byte|find|format|gmatch|gsub|len|lower|match|rep|reverse|split|sub|upper)$/
const READING_FUNCTION = /^(?:assert|error|ipairs|next|pairs|print|select|tonumber|tostring|type|typeof|unpack|warn)$/
/** Libraries and values whose functions cannot change an instance. */
const LIBRARY = /^(?:bit32|math|os|string|table|utf8|BrickColor|CFrame|Color3|Vector2|Vector3)$/

/** The code without its comments and the contents of its strings. */
function tokensOf(code: string): string[] {
  return [...code.matchAll(TOKENS)].flatMap(([token]) => {
    if (token.startsWith('--')) return []
    if (!token.startsWith('`')) return /^(?:["']|\[=*\[)/.test(token) ? STRING : token
    const text = token.replace(/\\./gs, '')
    if (!INTERPOLATED.test(text)) return NOT_UNDERSTOOD
    const values = text.match(/(?<=\{)[^{}]*/g) ?? []
    return [STRING, ...values.flatMap((value) => ['..', '(', ...tokensOf(value), ')'])]
  })
}

/** Whether an assignment sets a property or an index, also as one of several: "part.Name, count = name, 1". */
function setsMember(tokens: string[], assignment: number): boolean {
  let target = assignment - 1
  while (tokens[target - 1] === ',') target -= 2
  return !/^\w/.test(tokens[target] ?? '') || tokens[target - 1] === '.'
}

/**
 * Whether Luau plainly leaves the place as it is: it sets no property and no index, and calls only functions that are
 * known to read. Code that may do something else, such as calling a method under another name, does not count.
 */
export function onlyReads(code: string): boolean {
  const tokens = tokensOf(code)
  const isMember = (at: number) => ['.', ':'].includes(tokens[at - 1] ?? '')
  const ownFunctions = new Set(tokens.filter((_, at) => tokens[at - 1] === 'function'))
  /** Names that are not only called, and so may stand for any function. */
  const values = new Set(tokens.filter((_, at) => !isMember(at) && !['.', ...ARGUMENTS].includes(tokens[at + 1] ?? '')))

  /** Whether the bracket or string at this place belongs to no call, or to that of a function which only reads. */
  function isHarmless(at: number): boolean {
    const [callee = '', before = '', owner = ''] = [tokens[at - 1], tokens[at - 2], tokens[at - 3]]
    if (/^[)\]}"]/.test(callee)) return false
    if (!/^\w/.test(callee) || KEYWORD.test(callee)) return true
    if (before === ':') return READING_METHOD.test(callee)
    if (before === '.') return LIBRARY.test(owner) && !values.has(owner) && !isMember(at - 3)
    if (callee === 'pcall') return tokens[at + 1] === 'function'
    return (READING_FUNCTION.test(callee) || ownFunctions.has(callee)) && !values.has(callee)
  }

  const open: string[] = []
  return tokens.every((token, at) => {
    const opener = OPENED_BY[token]
    if (opener) open.splice(open.lastIndexOf(opener))
    if (['(', '[', '{', 'function'].includes(token)) open.push(token)

    if (ASSIGNMENT.test(token)) return open.at(-1) === '{' || !setsMember(tokens, at)
    if (ARGUMENTS.includes(token)) return isHarmless(at)
    // "function part.Touched()" sets a member as well.
    return token !== NOT_UNDERSTOOD && !(token === 'function' && isMember(at + 3))
  })
}
