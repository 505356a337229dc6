import { cutHead } from '../../shared/text.ts'

/** Prompt parts of the signed remote configuration. */
export interface RemotePrompt {
  promptVersion: string
  sections: Record<string, string>
  appendix?: string
}

const REMOTE_PROMPT_MAX_CHARS = 8000
const SECTION_NAME = /^[a-z][a-z0-9_]{0,40}$/

/** All sections share one budget, which the first ones may use up. */
export function renderRemotePromptSections({ sections, appendix }: Partial<RemotePrompt> = {}): string[] {
  let left = REMOTE_PROMPT_MAX_CHARS
  const texts = Object.entries(sections ?? {}).filter(([name]) => SECTION_NAME.test(name))
  return [...texts, ['policy', appendix] as const].flatMap(([name, text]) => {
    const kept = typeof text === 'string' ? cutHead(text.trim(), left) : ''
    left -= kept.length
    return kept ? `<remote_${name}>\n${kept}\n</remote_${name}>` : []
  })
}
