import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { CONTENT_FOLDER } from '../content.ts'
import { createLayoutGuides } from './layout-guides.ts'
import {
  currentSkillName,
  isThemeSkillName,
  LAYOUT_SLUGS,
  SKILL_DESCRIPTIONS,
  SKILL_NAMES,
  type SkillName,
  type ThemeSkill,
  UI_PACK,
} from './skill-catalogue.ts'

/** The texts behind the names. What has none is not offered. */
export interface SkillTexts {
  skill(name: SkillName): string | undefined
  /** How a kind of screen is laid out, in any look or in that of a theme. */
  layout(slug: string, theme?: ThemeSkill): string | undefined
}

export interface SkillPart {
  name: string
  layout?: string
  text: string
}

export const skillLabel = ({ name, layout }: SkillPart) => (layout ? `${name} (layout: ${layout})` : name)

interface ActivationOptions {
  layout?: string
  theme?: string
  icons?: boolean
}

type SkillActivation = Outcome<{ parts: SkillPart[] }>

const UI_PACK_PARTS = ['creating-ui', 'ui-pipeline'] as const
const ICONS = 'icons-and-images'

const readText = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : undefined)

/** A Markdown file for each skill and layout. */
export function readSkillTexts(folder = join(CONTENT_FOLDER, 'skills')): SkillTexts {
  return {
    skill: (name) => readText(join(folder, `${name}.md`)),
    layout: createLayoutGuides((name) => readText(join(folder, 'layouts', `${name}.md`))),
  }
}

/** The skills that the agent can load into a chat. */
export interface SkillLibrary {
  names: readonly string[]
  layouts: readonly string[]
  /** A line for each skill. Blender comes last, and only where it can be used. */
  catalogue(options?: { blender?: boolean }): string[]
  /** The catalogue with all that the agent needs to choose from it. */
  listSkills(options?: { blender?: boolean }): string
  /** The texts that a skill brings. Nothing is loaded unless all of the request can be met. */
  activate(name: string, options?: ActivationOptions): SkillActivation
}

export function createSkillLibrary(texts = readSkillTexts()): SkillLibrary {
  const bodies = new Map(SKILL_NAMES.map((name) => [name as string, texts.skill(name) ?? '']))
  const hasText = (name: string) => Boolean(bodies.get(name))
  const names = SKILL_NAMES.filter((name) => (name === UI_PACK ? UI_PACK_PARTS.every(hasText) : hasText(name)))
  const layouts: string[] = LAYOUT_SLUGS.filter((slug) => texts.layout(slug))

  const partsOf = (...wanted: string[]): SkillPart[] =>
    wanted.filter(hasText).map((name) => ({ name, text: bodies.get(name) ?? '' }))

  const catalogue = ({ blender = false } = {}) =>
    [...names.filter((name) => name !== 'blender'), ...names.filter((name) => blender && name === 'blender')].map(
      (name) => `- ${name}: ${SKILL_DESCRIPTIONS[name]}`,
    )

  const listSkills = (options?: { blender?: boolean }) =>
    [
      'Available skills (activate_skill name):',
      ...catalogue(options),
      '',
      'ui-create: no theme by default (clean/neutral). Pass layout on CREATE when a slug fits; pass theme only when the place has a user-set theme. Use find_icons when icons improve the look; pass icons=true only for a named raster picture.',
      'Layout slugs (ui-create / theme skills):',
      layouts.join(', '),
    ].join('\n')

  const unknownLayout = (slug: string) => refuse(`Unknown layout "${slug}". Valid layout slugs: ${layouts.join(', ')}.`)

  function themed(theme: ThemeSkill, slug: string): SkillActivation {
    if (!layouts.includes(slug)) return unknownLayout(slug)
    const text = [bodies.get(theme), texts.layout(slug, theme)].join('\n\n---\n\n')
    return { ok: true, parts: [{ name: theme, layout: slug, text }] }
  }

  function uiLook(layout?: string, theme?: string): SkillActivation {
    if (theme !== undefined) {
      if (!isThemeSkillName(theme)) {
        return refuse(`ui-create theme must be ui-theme-studs or ui-theme-rounded (got "${theme}").`)
      }
      return layout === undefined ? { ok: true, parts: partsOf(theme) } : themed(theme, layout)
    }
    if (layout === undefined) return { ok: true, parts: [] }
    if (!layouts.includes(layout)) return unknownLayout(layout)
    return { ok: true, parts: [{ name: 'layout', layout, text: texts.layout(layout) ?? '' }] }
  }

  return {
    names,
    layouts,
    catalogue,
    listSkills,

    activate(requested, { layout, theme, icons = false } = {}) {
      const name = currentSkillName(requested)
      if (!names.some((known) => known === name))
        return refuse(`Unknown skill "${name}". Valid skills:\n${listSkills()}`)
      if (name === UI_PACK) {
        const look = uiLook(layout, theme && currentSkillName(theme))
        if (!look.ok) return look
        return { ok: true, parts: [...partsOf(...UI_PACK_PARTS), ...look.parts, ...(icons ? partsOf(ICONS) : [])] }
      }
      if (layout !== undefined) {
        if (isThemeSkillName(name)) return themed(name, layout)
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
