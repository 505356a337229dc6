import { useContext, useEffect, useMemo, useState } from 'react'
import { NearContext } from '../panel-context.ts'

export type CodeLanguage = 'luau' | 'json' | 'plaintext'

/** A stretch of code in one look. Its style holds the colours of both themes; the page's style sheet picks one. */
export interface CodeToken {
  text: string
  style?: Record<string, string>
  /** In a diff: the words that differ from the other version of the line. */
  isChanged?: boolean
}

/** The language that a fence names. */
export function resolveFenceLanguage(tag: string): CodeLanguage {
  const name = tag.trim().toLowerCase()
  if (name === 'luau' || name === 'lua') return 'luau'
  return name === 'json' || name === 'jsonc' ? 'json' : 'plaintext'
}

/** Loaded with the first code that is shown. When that fails, code stays plain until the page is opened anew. */
let highlighter: ReturnType<typeof getCodeHighlighter> | undefined

async function getCodeHighlighter() {
  const [{ createHighlighterCore }, { createJavaScriptRegexEngine }] = await Promise.all([
    import('shiki/core'),
    import('shiki/engine/javascript'),
  ])
  return createHighlighterCore({
    langs: [import('shiki/langs/luau.mjs'), import('shiki/langs/json.mjs')],
    themes: [import('shiki/themes/github-dark.mjs'), import('shiki/themes/github-light.mjs')],
    engine: createJavaScriptRegexEngine(),
  })
}

/** The themes' palest colours, made strong enough to be read on the tinted lines of a diff. */
const STRONGER = {
  'github-dark': { '#6a737d': '#959da5' },
  'github-light': { '#6a737d': '#59616b', '#d73a49': '#bf2f3d', '#e36209': '#a84300', '#22863a': '#17702f' },
}

/** Longer code stays plain: to colour and draw it would freeze the window for seconds. */
const MOST_COLOURED_LINES = 1500
const isTooLong = (code: string) => code.split('\n', MOST_COLOURED_LINES + 1).length > MOST_COLOURED_LINES

const HIGHLIGHT_CACHE_MAX = 200
const highlightCache = new Map<string, CodeToken[][]>()
const keyOf = (code: string, language: CodeLanguage) => `${language}\0${code}`

/** The lines of a piece of code as coloured stretches. */
export async function highlightCodeLine(code: string, language: 'luau' | 'json'): Promise<CodeToken[][]> {
  highlighter ??= getCodeHighlighter()
  const { tokens } = (await highlighter).codeToTokens(code, {
    lang: language,
    themes: { dark: 'github-dark', light: 'github-light' },
    defaultColor: false,
    colorReplacements: STRONGER,
  })
  const lines = tokens.map((line) =>
    joinAlike(line.map(({ content, htmlStyle }) => ({ text: content, style: htmlStyle }))),
  )
  const [oldest] = highlightCache.keys()
  if (highlightCache.size >= HIGHLIGHT_CACHE_MAX && oldest !== undefined) highlightCache.delete(oldest)
  highlightCache.set(keyOf(code, language), lines)
  return lines
}

const isAlike = (one: CodeToken, other: CodeToken) => JSON.stringify(one.style) === JSON.stringify(other.style)

/** Neighbours of one look become one stretch, and blanks go with what stands before them: fewer elements to draw. */
function joinAlike(line: CodeToken[]): CodeToken[] {
  const joined: CodeToken[] = []
  for (const token of line) {
    const last = joined.at(-1)
    if (last && (!token.text.trim() || isAlike(last, token))) last.text += token.text
    else joined.push({ ...token })
  }
  return joined
}

/** The coloured lines once somebody is near to see them, at once when the same code was shown before. */
export function useHighlighted(code: string, language: CodeLanguage): CodeToken[][] | undefined {
  const known = useMemo(() => highlightCache.get(keyOf(code, language)), [code, language])
  const [answer, setAnswer] = useState<{ key: string; lines: CodeToken[][] }>()
  const isNear = useContext(NearContext)

  useEffect(() => {
    if (known || !isNear || language === 'plaintext' || !code || isTooLong(code)) return
    let current = true
    highlightCodeLine(code, language).then(
      (lines) => current && setAnswer({ key: keyOf(code, language), lines }),
      (cause: unknown) => console.warn('[code] no colours', { cause }),
    )
    return () => {
      current = false
    }
  }, [code, language, known, isNear])

  return known ?? (answer?.key === keyOf(code, language) ? answer.lines : undefined)
}
