import { catalogueLines } from '../skills/skill-catalogue.ts'
import { unwrap } from './section.ts'

const ACTIVATION = unwrap(`
  When a skill in this list matches the task, call activate_skill at once, before any other tool work. Never announce a
  skill without activating it. Follow its recipes, and use the tools that they point at. Look things up with docs_search
  and docs_read. Take what is seen and heard from search_asset, find_icons, find_textures and find_look. Prove the
  result with playtest. Skill text outranks generic taste. The user's latest message outranks both, also when it says to
  skip icons, assets, documentation or a skill. Only the skills listed here exist.
`)

const UI_GUIDANCE = unwrap(`
  To create UI, prefer \`ui-create\`. Pass it a layout when a slug fits; title, play and HUD screens always need one.
  Pass a theme only when <ui_conventions> names a place theme. When icons make the UI look better take them from
  find_icons. Native text or geometry is fine for a simple close button, arrow or progress bar. When the work depends on
  Roblox APIs or class members that you have not confirmed in this chat, call docs_search or docs_read first. For
  libraries from outside Roblox it is library_docs.
`)

export const formatAgentSkillsPromptSection = (options?: { blender?: boolean }): string =>
  [
    '<agent_skills>',
    ACTIVATION,
    '<available_skills>',
    ...catalogueLines(options),
    '</available_skills>',
    UI_GUIDANCE,
    '</agent_skills>',
  ].join('\n')
