import { THEMES, type ThemeSkill } from '../skills/skill-catalogue.ts'
import { section } from './section.ts'

const NO_THEME = `
  No place UI theme is set: match the existing game and the user's brief. For new work derive one coherent palette,
  typography and component language from the game's art direction. Never load \`ui-theme-rounded\` or \`ui-theme-studs\`
  on your own initiative. Never deploy the Rounded house kit OrvaneUI as a default. An optional layout slug, such as
  fullscreen-landing, describes how information is arranged in \`ui-create\`; it is no mandatory skin.
`

export const themeLine = (theme: ThemeSkill) => `
  Place UI theme (user-set): ${THEMES[theme].label}. Its look: ${THEMES[theme].look}. Load it with activate_skill, as
  "${theme}" or as the theme of \`ui-create\`. Follow it unless the current request changes direction, and never switch
  themes silently.
`

export const uiConventionsLines = (theme?: ThemeSkill): string =>
  section(
    'ui_conventions',
    `
    Build new UI with maintainable LocalScripts in StarterPlayerScripts that fill PlayerGui. Their ScreenGui needs
    ResetOnSpawn = false, or it is gone after the first respawn. When you edit UI, keep the architecture that works. Use
    responsive layouts, safe insets, readable text and bounded scrolling. Test a phone-sized viewport as well as the
    desktop: ui_layout_check measures the live one, and with viewports ["phone"] it replays the UI at 390x844. Use clear
    text labels or real assets, never invented asset ids and never emoji as controls. Real icons come from find_icons.

    ${theme ? themeLine(theme) : NO_THEME}

    Load \`creating-ui\` and \`ui-pipeline\`, best through \`ui-create\`. Give \`ui-create\` a matching layout slug when
    you create a screen. Give \`ui-create\` a theme only when the user has chosen it for the place, and icons=true only
    for a named raster picture. When you edit a screen, keep its structure. Measure the layout, look at it when you can,
    and exercise the real controls: neither a screenshot nor Visible = true proves that a button works.
    `,
  )
