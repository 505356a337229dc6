/** How a message's text mentions a plan: an empty tag with the plan's id and title, escaped. */
export const PLAN_REF_RE = /<plan_ref\s+id="([^"]*)"\s+title="([^"]*)"\s*\/>/g

export const unescapeMention = (value: string): string =>
  value.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&quot;', '"').replaceAll('&amp;', '&')

/** A plan that the user refers to in a message. */
export interface PlanMention {
  id: string
  title: string
}

const escapeMention = (value: string): string =>
  value.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** One tag a line, to follow the message's own words. */
export const serializePlanMentions = (mentions: readonly PlanMention[]): string =>
  mentions.map(({ id, title }) => `<plan_ref id="${escapeMention(id)}" title="${escapeMention(title)}"/>`).join('\n')

/** The message's own words, and the plans that it mentions. */
export function extractPlanMentions(text: string): { clean: string; mentions: PlanMention[] } {
  const mentions = Array.from(text.matchAll(PLAN_REF_RE), ([, id = '', title = '']) => ({
    id: unescapeMention(id),
    title: unescapeMention(title),
  }))
  return { clean: text.replace(PLAN_REF_RE, '').trim(), mentions }
}
