import { type RunCaps, toolsForMode } from '../../shared/tool-names.ts'
import type { ThemeSkill } from '../skills/skill-catalogue.ts'
import * as agent from './agent-sections.ts'
import { formatAgentSkillsPromptSection } from './agent-skills.ts'
import * as base from './base-sections.ts'
import { speakingOf } from './offered.ts'
import { type RemotePrompt, renderRemotePromptSections } from './remote-sections.ts'
import { SHIP_QUALITY_PROMPT } from './ship-quality.ts'
import { uiConventionsLines } from './ui-conventions.ts'

export interface SystemPromptRequest {
  mode: 'ask' | 'agent'
  caps: RunCaps
  /** The look that the user chose for the place's interface. */
  theme?: ThemeSkill
  remote?: RemotePrompt
}

/**
 * The instructions of a run. They hold nothing that changes with the place or the turn, so that providers can keep them
 * in their cache.
 */
export function buildSystemPrompt({ mode, caps, theme, remote }: SystemPromptRequest): string[] {
  // Sentences about images, the memory and Blender stay: sections of their own are added or left out for these.
  const speak = speakingOf(toolsForMode(mode, { blender: true }))
  const sections = [
    base.IDENTITY_SENTENCE,
    base.IDENTITY,
    base.CONFIDENTIALITY_LINES,
    base.SCOPE,
    base.PATHS,
    base.TOOL_CALLING,
    base.WHEN_STUCK,
    formatAgentSkillsPromptSection({ blender: caps.blender }),
    base.CODING_RULES,
    base.CODE_INVESTIGATION,
    ...(mode === 'ask'
      ? [base.CAPABILITY]
      : [
          agent.GAME_INTEGRITY,
          agent.EXITS,
          agent.MAKING_CHANGES,
          caps.memory !== false && agent.MEMORY_USE,
          agent.VERIFICATION,
          agent.LIMITS,
          SHIP_QUALITY_PROMPT,
          agent.ARCHITECTURE,
          agent.ASSETS,
          agent.ANIMATIONS,
          agent.GAMES,
          uiConventionsLines(theme),
          agent.PLAYTESTING,
          agent.PACING,
        ]),
    base.COMMUNICATION,
    caps.vision === false && base.TEXT_ONLY,
    caps.blender === true && base.BLENDER,
    base.FINAL_ANSWER,
    base.OFFERS,
    base.SAFETY,
    base.CONTEXT_HONESTY,
  ]
  const own = sections.filter((section) => typeof section === 'string')
  return [[...own.map(speak), ...renderRemotePromptSections(remote), speak(base.CONTEXT_DELIVERY)].join('\n\n')]
}
