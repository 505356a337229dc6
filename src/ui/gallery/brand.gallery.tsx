/*
 * Fills the gallery's brand cards with logos, avatars, icons and model logos, building the icon
 * card from the icon module's own exports.
 */
import { Logo, LogoMark, ProfileAvatar } from '../base/brand.tsx'
import * as icons from '../base/icons.tsx'
import { ModelLogo } from '../base/model-logo.tsx'
import type { GalleryArea } from './area.ts'
import { Row } from './layout.tsx'

/**
 * What remains is rendered as components, so `iconSize` is taken out, and a newly exported icon
 * shows up without an edit here.
 */
const { iconSize, ...glyphs } = icons

export const area: GalleryArea = {
  title: 'Brand',
  cards: {
    'Mark and avatars': (
      <Row>
        <Logo />
        <LogoMark variant="app" title="Orvane" />
        <ProfileAvatar displayName="Ada Lovelace" />
        <ProfileAvatar fallback={<icons.IconClose size={12} />} />
      </Row>
    ),
    Icons: (
      <Row>
        {Object.entries(glyphs).map(([name, Icon]) => (
          <span key={name} title={name}>
            <Icon />
          </span>
        ))}
      </Row>
    ),
    'Model logos': (
      <Row>
        {['anthropic/a', 'openai/b', 'z-ai/c', 'deepseek/d', 'openrouter/free'].map((modelId) => (
          <ModelLogo key={modelId} modelId={modelId} />
        ))}
      </Row>
    ),
  },
}
