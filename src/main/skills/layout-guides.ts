import type { ThemeSkill } from './skill-catalogue.ts'

/** Puts a layout's guide together from its own text and the paragraphs that all guides share. */
export function createLayoutGuides(read: (name: string) => string | undefined) {
  const paragraphs = (slug: string, ...names: string[]) =>
    [`# Layout: ${slug}`, ...names.flatMap((name) => read(name)?.trimEnd() ?? [])].join('\n\n')

  /** Information and interaction only; the look is the game's. */
  const unthemedLayoutBody = (slug: string) => paragraphs(slug, 'plain-introduction', `plain/${slug}`, 'plain-closing')

  /** A theme may add a paragraph of its own. */
  const themedGuide = (slug: string, theme: ThemeSkill) =>
    `${paragraphs(slug, 'themed-rules', `themed/${slug}`, `${theme}/${slug}`)}\n`

  return function layoutBodyForCreate(slug: string, theme?: ThemeSkill): string {
    return theme ? themedGuide(slug, theme) : unthemedLayoutBody(slug)
  }
}
