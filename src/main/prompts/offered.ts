import { bareToolName, STUDIO_TOOL_NAMES } from '../../shared/tool-names.ts'
import { keepSentences } from './section.ts'

/** Makes a text true for a reader who has only these tools: a sentence that names any other tool is left out. */
export function speakingOf(tools: readonly string[]): (text: string) => string {
  const missing = Object.values(STUDIO_TOOL_NAMES).filter((name) => !tools.includes(name))
  const patterns = missing.map((name) => new RegExp(`(?:\\b|__)${bareToolName(name)}\\b`))
  return (text) => keepSentences(text, (sentence) => !patterns.some((pattern) => pattern.test(sentence)))
}
