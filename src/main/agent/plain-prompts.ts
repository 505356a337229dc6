import { CHAT_SURFACE_TOOL_NAMES, toolsForMode } from '../../shared/tool-names.ts'
import type { ActiveSkill, Prompts } from './prompts.ts'

const IDENTITY = 'You are Orvane, an agent that works on the Roblox place open in Roblox Studio.'

const reminderOf = (parts: string[]): string =>
  `<system-reminder>\n${parts.filter(Boolean).join('\n\n')}\n</system-reminder>`

/** The least that the agent needs to know: who it is, and all that a turn can tell, every time. */
export function plainPrompts(): Prompts {
  const skills = new Map<string, ActiveSkill[]>()
  return {
    system: ({ mode }) => [
      mode === 'ask'
        ? `${IDENTITY} In this chat you only read the place and answer questions about it.`
        : `${IDENTITY} Read what you change before you change it, and check it afterwards.`,
    ],
    subagents: ({ mode, notes, caps }) => ({
      explore: {
        description: 'Investigates the place and reports; it changes nothing.',
        prompt: `${IDENTITY} You investigate one question and report what you found.\n\n${notes}`,
        tools: toolsForMode('ask', caps).filter((name) => !CHAT_SURFACE_TOOL_NAMES.includes(name)),
        model: 'inherit',
      },
      'general-purpose': {
        description: 'Carries out one self-contained piece of work.',
        prompt: `${IDENTITY} You carry out one piece of work and report the outcome.\n\n${notes}`,
        tools: toolsForMode(mode, caps).filter((name) => !CHAT_SURFACE_TOOL_NAMES.includes(name)),
        model: 'inherit',
      },
    }),
    studio: (manifest) =>
      manifest
        ? `<studio_context>\n${JSON.stringify(manifest)}\n</studio_context>`
        : '<studio_context>\nPlace structure unavailable this turn. Call project_manifest first.\n</studio_context>',
    turns: {
      plan: (_chatKey, _sessionId, _rewinds, { studio, notes, skills, planMode }) => ({
        reminder: reminderOf([studio, notes, ...skills.map(({ text }) => text), planMode]),
        commit() {},
      }),
      reset() {},
    },
    skills: {
      activate(chatKey, name, layout, text) {
        const active = skills.get(chatKey) ?? []
        const isSame = (skill: ActiveSkill) => skill.name === name && skill.layout === layout
        skills.set(chatKey, [...active.filter((skill) => !isSame(skill)), { name, layout, text }])
        return { first: !active.some(isSame) }
      },
      deactivate(chatKey, name, layout) {
        const active = skills.get(chatKey) ?? []
        skills.set(
          chatKey,
          active.filter((skill) => skill.name !== name || skill.layout !== layout),
        )
      },
      list: (chatKey) => skills.get(chatKey) ?? [],
      clear: (chatKey) => void skills.delete(chatKey),
    },
  }
}
