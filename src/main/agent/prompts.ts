import type { AgentDefinition } from '@anthropic-ai/claude-agent-sdk'
import type { RunCaps } from '../../shared/tool-names.ts'
import type { ActiveRun, ChatKey } from './core-state.ts'

/** Prompt parts of the signed remote configuration. */
export interface RemotePrompt {
  promptVersion: string
  sections: Record<string, string>
  appendix?: string
}

export interface ActiveSkill {
  name: string
  layout?: string
  text: string
}

/** What changes from turn to turn, and so travels with the user's message. */
export interface TurnFacts {
  studio: string
  notes: string
  skills: ActiveSkill[]
  planMode: string
  /** The run continues an earlier session of the chat. */
  resumed: boolean
}

interface TurnPlan {
  /** What the session does not know yet, if anything. */
  reminder?: string
  /** Notes what the session holds from now on. */
  commit(sessionId: string, skills: ActiveSkill[], planMode: string): void
}

/** All that the model is told beside the user's own words. */
export interface Prompts<Manifest = unknown> {
  /** The same for every query of a run, and as long as its inputs stay the same: providers cache it. */
  system(ask: { mode: ActiveRun['mode']; theme?: string; remote?: RemotePrompt; caps: RunCaps }): string[]
  subagents(ask: {
    mode: ActiveRun['mode']
    manifest?: Manifest
    notes: string
    caps: RunCaps
  }): Record<string, AgentDefinition>
  studio(manifest?: Manifest): string
  turns: {
    plan(chatKey: ChatKey, sessionId: string | undefined, rewinds: boolean, facts: TurnFacts): TurnPlan
    reset(chatKey: ChatKey): void
  }
  /** The skills that a chat has loaded. */
  skills: {
    activate(chatKey: ChatKey, name: string, layout: string | undefined, text: string): { first: boolean }
    deactivate(chatKey: ChatKey, name: string, layout?: string): void
    list(chatKey: ChatKey): ActiveSkill[]
    clear(chatKey: ChatKey): void
  }
}
