const gradient = (first: string, middle: string, last: string) =>
  `linear-gradient(135deg, ${first}, ${middle}, ${last})`

/** How the interface of a place may look, each with a sample for the composer's menu. "none" is listed nowhere. */
export const THEMES = [
  { id: 'none', title: 'Default', swatch: gradient('var(--bg-elevated) 0%', 'var(--border) 55%', 'var(--bg) 100%') },
  { id: 'ui-rounded', title: 'Rounded', swatch: gradient('#5b8def 0%', '#7ec8e3 55%', '#f0f4ff 100%') },
  { id: 'ui-studded', title: 'Studded', swatch: gradient('#c4a574 0%', '#8b7355 50%', '#e8dcc8 100%') },
] as const
