import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { CONTENT_FOLDER } from '../content.ts'
import { createLayoutGuides } from './layout-guides.ts'
import {
  currentSkillName,
  isLayoutSlug,
  isSkillName,
  isThemeSkillName,
  LAYOUT_SLUGS,
  listSkills,
  type SkillName,
  type ThemeSkill,
  UI_PACK,
} from './skill-catalogue.ts'

/** The texts behind the names. */
export interface SkillTexts {
  skill(name: SkillName): string
  /** How a kind of screen is laid out, in any look or in that of a theme. */
  layout(slug: string, theme?: ThemeSkill): string
}

export interface SkillPart {
  name: string
  layout?: string
  text: string
}

export const skillLabel = ({ name, layout }: SkillPart) => (layout ? `${name} (layout: ${layout})` : name)

interface ActivationOptions {
  /** False for an agent that can never use Blender. */
  blender?: boolean
  layout?: string
  theme?: string
  icons?: boolean
}

type SkillActivation = Outcome<{ parts: SkillPart[] }>

const UI_PACK_PARTS = ['creating-ui', 'ui-pipeline'] as const
const ICONS = 'icons-and-images'

const readOptional = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : undefined)

/** A Markdown file for each skill and layout. */
export function readSkillTexts(folder = join(CONTENT_FOLDER, 'skills')): SkillTexts {
  return {
    skill: (name) => readFileSync(join(folder, `${name}.md`), 'utf8'),
    layout: createLayoutGuides((name) => readOptional(join(folder, 'layouts', `${name}.md`))),
  }
}

/** The skills that the agent can load into a chat. */
export interface SkillLibrary {
  /** The texts that a skill brings. Nothing is loaded unless all of the request can be met. */
  activate(name: string, options?: ActivationOptions): SkillActivation
}

export function createSkillLibrary(texts = readSkillTexts()): SkillLibrary {
  const partsOf = (...names: SkillName[]): SkillPart[] => names.map((name) => ({ name, text: texts.skill(name) }))

  const unknownLayout = (slug: string) =>
    refuse(`Unknown layout "${slug}". Valid layout slugs: ${LAYOUT_SLUGS.join(', ')}.`)

  function themeWithLayout(theme: ThemeSkill, slug: string): SkillActivation {
    if (!isLayoutSlug(slug)) return unknownLayout(slug)
    const text = [texts.skill(theme), texts.layout(slug, theme)].join('\n\n---\n\n')
    return { ok: true, parts: [{ name: theme, layout: slug, text }] }
  }

  function uiLook(layout?: string, theme?: string): SkillActivation {
    if (theme !== undefined) {
      if (!isThemeSkillName(theme)) {
        return refuse(`ui-create theme must be ui-theme-studs or ui-theme-rounded (got "${theme}").`)
      }
      return layout === undefined ? { ok: true, parts: partsOf(theme) } : themeWithLayout(theme, layout)
    }
    if (layout === undefined) return { ok: true, parts: [] }
    if (!isLayoutSlug(layout)) return unknownLayout(layout)
    return { ok: true, parts: [{ name: 'layout', layout, text: texts.layout(layout) }] }
  }

  return {
    activate(requested, { layout, theme, icons = false, blender = true } = {}) {
      const name = currentSkillName(requested)
      if (!isSkillName(name) || (name === 'blender' && !blender)) {
        return refuse(`Unknown skill "${name}". Valid skills:\n${listSkills()}`)
      }
      if (name === UI_PACK) {
        const look = uiLook(layout, theme && currentSkillName(theme))
        if (!look.ok) return look
        return { ok: true, parts: [...partsOf(...UI_PACK_PARTS), ...look.parts, ...(icons ? partsOf(ICONS) : [])] }
      }
      if (layout !== undefined) {
        if (isThemeSkillName(name)) return themeWithLayout(name, layout)
        return refuse(
          `"${name}" does not take a layout — layouts only apply to theme skills or ui-create. Call activate_skill('${name}') with no layout.`,
        )
      }
      if (theme !== undefined || icons) {
        return refuse(
          'theme/icons are only valid with name "ui-create". For a single theme use activate_skill({ name: "ui-theme-studs"|"ui-theme-rounded", layout? }).',
        )
      }
      return { ok: true, parts: partsOf(name) }
    },
  }
}
