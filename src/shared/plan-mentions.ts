/** How a message's text mentions a plan: an empty tag with the plan's id and title, escaped. */
export const PLAN_REF_RE = /<plan_ref\s+id="([^"]*)"\s+title="([^"]*)"\s*\/>/g

export const unescapeMention = (value: string): string =>
  value.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&quot;', '"').replaceAll('&amp;', '&')
