import { useEffect } from 'react'
import { paletteOptions, resolveTheme, showColors } from '../base/appearance.ts'
import { Logo } from '../base/brand.tsx'
import { Segments, Swatches } from '../controls/choice-group.tsx'
import { TooltipProvider } from '../controls/tooltip.tsx'
import { APPEARANCE_OPTIONS } from '../settings/appearance-tab.tsx'
import type { GalleryArea } from './area.ts'
import styles from './gallery.module.css'
import { changeLook, useLook } from './look.ts'

const files = import.meta.glob<{ area: GalleryArea }>('/**/*.gallery.tsx', { eager: true })
const ALL_AREAS = Object.values(files).map(({ area }) => area)

const TEXT_SIZES = [
  { value: '100%', label: '100 %' },
  { value: '150%', label: '150 %' },
  { value: '200%', label: '200 %' },
]

const cardId = (area: GalleryArea, name: string) => `${area.title}-${name}`.replaceAll(/\W+/g, '-').toLowerCase()

/** Every shared view in every state. */
export function Gallery({ areas = ALL_AREAS }) {
  const { appearance, palette, textSize } = useLook()
  const theme = resolveTheme(appearance)

  useEffect(() => {
    showColors(theme, palette)
    document.documentElement.style.fontSize = textSize
  }, [theme, palette, textSize])

  return (
    <TooltipProvider>
      <div className={styles.page}>
        <header className={styles.bar}>
          <h1>
            <Logo />
          </h1>
          <Segments
            label="Text size"
            value={textSize}
            options={TEXT_SIZES}
            onChange={(next) => changeLook({ textSize: next })}
          />
          <Swatches
            label="Palette"
            value={palette}
            options={paletteOptions(theme)}
            onChange={(next) => changeLook({ palette: next })}
          />
          <Segments
            label="Theme"
            value={appearance}
            options={APPEARANCE_OPTIONS}
            onChange={(next) => changeLook({ appearance: next })}
          />
        </header>
        <nav className={styles.list} aria-label="Components">
          {areas.map((area) => (
            <section key={area.title}>
              <h2>{area.title}</h2>
              {Object.keys(area.cards).map((name) => (
                <a key={name} href={`#${cardId(area, name)}`}>
                  {name}
                </a>
              ))}
            </section>
          ))}
        </nav>
        <main className={styles.sheet}>
          <div className={styles.cards}>
            {areas.map((area) =>
              Object.entries(area.cards).map(([name, card]) => (
                <section key={`${area.title} ${name}`} id={cardId(area, name)} className={styles.card}>
                  <h2>{name}</h2>
                  {card}
                </section>
              )),
            )}
          </div>
        </main>
      </div>
    </TooltipProvider>
  )
}
