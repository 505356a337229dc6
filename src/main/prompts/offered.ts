import { bareToolName, type RunCaps, STUDIO_TOOL_NAMES, toolsForMode } from '../../shared/tool-names.ts'
import { SKILL_NAMES } from '../skills/skill-catalogue.ts'
import { keepSentences } from './section.ts'

/** The tools that a run in this mode finds, with their server's prefix. */
export function builtTools(mode: 'ask' | 'agent', caps: RunCaps, skills: readonly string[]): string[] {
  return toolsForMode(mode, caps).filter((name) => skills.length > 0 || name !== STUDIO_TOOL_NAMES.activateSkill)
}

/**
 * Makes a text true for its reader: a sentence that names a tool, or a `skill` in backquotes, which the reader does not
 * have is left out.
 */
export function speakingOf(tools: readonly string[], skills: readonly string[]): (text: string) => string {
  const missingTools = Object.values(STUDIO_TOOL_NAMES).filter((name) => !tools.includes(name))
  const missingSkills = SKILL_NAMES.filter((name) => !skills.includes(name))
  const missing = [
    ...missingTools.map((name) => `(?:\\b|__)${bareToolName(name)}\\b`),
    ...missingSkills.map((name) => `\`${name}\``),
  ]
  const speaksOfMissing = new RegExp(missing.join('|'))
  return (text) => keepSentences(text, (sentence) => !speaksOfMissing.test(sentence))
}
