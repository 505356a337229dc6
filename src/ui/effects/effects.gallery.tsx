/*
 * Fills the Effects page of the gallery with orbs, glows and liquid drops. Most lists come from
 * the keys of the effects' own tables, so a new state, size, palette or spring turns up here
 * without an edit. Cards that can be operated are small components with their own state, while the
 * others are plain markup. `area` collects them all under their card titles.
 */
import { Fragment, type ReactNode, useState } from 'react'
import { resolveTheme } from '../base/appearance.ts'
import { usePrefersReducedMotion } from '../base/media-query.ts'
import { Segments } from '../controls/choice-group.tsx'
import { Switch } from '../controls/switch.tsx'
import type { GalleryArea } from '../gallery/area.ts'
import { Row } from '../gallery/layout.tsx'
import { useLook } from '../gallery/look.ts'
import styles from './effects-gallery.module.css'
import { BorderBeam } from './glow/border-beam.tsx'
import { type ColorVariant, colorPalettes } from './glow/palettes.ts'
import { type BeamSize, sizePresets } from './glow/presets.ts'
import { Liquid } from './liquid/liquid.tsx'
import { cornerTotalOf, EVOLVE_DEFAULTS, IMAGE_MELT_DEFAULTS, MELT_LAYERS, MOVE_DEFAULTS } from './liquid/settings.ts'
import { presets, resolveTransition } from './liquid/transitions.ts'
import { AgentWorkingOrb } from './orb/agent-working-orb.tsx'
import { LABELS, type OrbState } from './orb/states.ts'
import { ThinkingOrb } from './orb/thinking-orb.tsx'

/**
 * `Object.keys` is typed as `string[]`, so the casts on these four lists restore the key types.
 * They hold as long as each table has no keys beyond its type.
 */
const STATES = Object.keys(LABELS) as OrbState[]
const SIZES = Object.keys(sizePresets) as BeamSize[]
const VARIANTS = Object.keys(colorPalettes) as ColorVariant[]
const SPRINGS = Object.keys(presets) as (keyof typeof presets)[]
const TINT = { r: 64, g: 140, b: 255 }

/**
 * Generic over the literal type, so that `Segments` can hand `onChange` an `OrbState` or
 * `ColorVariant` rather than a bare string. Each value doubles as its visible label.
 */
const optionsOf = <Value extends string>(values: Value[]) => values.map((value) => ({ value, label: value }))

const Figure = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <figure className={styles.figure}>
    {children}
    <figcaption>{caption}</figcaption>
  </figure>
)

/**
 * Keeps one orb mounted while its state changes, which shows the passage from one state to the
 * next. The Orbs card gives each state its own orb instead.
 */
function LiveOrb() {
  const [state, setState] = useState<OrbState>('working')
  return (
    <Row>
      <AgentWorkingOrb state={state} />
      <Segments label="Orb state" value={state} options={optionsOf(STATES)} onChange={setState} />
    </Row>
  )
}

function Glows() {
  // `BorderBeam` is given a resolved theme here, taken from the look chosen in the gallery, so the
  // glows follow that choice.
  const theme = resolveTheme(useLook().appearance)
  // One palette and one switch drive the glows of all sizes together, for comparison side by side.
  const [variant, setVariant] = useState<ColorVariant>('colorful')
  const [active, setActive] = useState(true)
  return (
    <>
      <Row>
        <Switch aria-label="Glow" checked={active} onChange={setActive} />
        <Segments label="Glow colours" value={variant} options={optionsOf(VARIANTS)} onChange={setVariant} />
      </Row>
      <div className={styles.glows}>
        {SIZES.map((size) => (
          <BorderBeam key={size} size={size} colorVariant={variant} theme={theme} active={active}>
            <div className={styles.lit} data-size={size}>
              {size}
            </div>
          </BorderBeam>
        ))}
      </div>
    </>
  )
}

/** A drop leaves another one and joins it again, on each of the named springs. */
function Drops() {
  // Shared by all the springs, so one switch sends every pair off at the same moment and their
  // timing can be compared.
  const [isApart, setIsApart] = useState(false)
  const reducedMotion = usePrefersReducedMotion()
  return (
    <Row>
      <Switch aria-label="Drops apart" checked={isApart} onChange={setIsApart} />
      {SPRINGS.map((spring) => {
        // Resolved on each render, so a change of the reduced-motion preference reaches both the
        // transition and the duration in the caption.
        const { duration, easing } = resolveTransition(spring, reducedMotion)
        // Only the second drop moves, 140 px out and back to 0; the first stays put. `Liquid`
        // surrounds both, so each spring has a separate pair.
        return (
          <Figure key={spring} caption={`${spring}, ${duration} ms`}>
            <Liquid className={styles.drops} fill="var(--accent)" shadow="0 0 0 2px var(--accent-soft)">
              <Liquid.Item>
                <div />
              </Liquid.Item>
              <Liquid.Item>
                <div style={{ translate: isApart ? 140 : 0, transition: `translate ${duration}ms ${easing}` }} />
              </Liquid.Item>
            </Liquid>
          </Figure>
        )
      })}
    </Row>
  )
}

/**
 * The defaults that the last card prints as text, each as its name and value. `cornerTotal` and
 * `layers` are not part of the default objects, so they are added here to appear in the same list.
 */
const TUNINGS = {
  move: MOVE_DEFAULTS,
  evolve: { ...EVOLVE_DEFAULTS, cornerTotal: cornerTotalOf(EVOLVE_DEFAULTS) },
  melt: { ...IMAGE_MELT_DEFAULTS, layers: MELT_LAYERS },
}

/**
 * The elements are created once, when the module loads. Anything that needs hooks must therefore
 * be a component of its own, as `LiveOrb`, `Glows` and `Drops` are.
 */
export const area: GalleryArea = {
  title: 'Effects',
  cards: {
    Orbs: (
      <div className={styles.orbs}>
        {STATES.map((state) => (
          <Figure key={state} caption={state}>
            <ThinkingOrb state={state} />
            <ThinkingOrb state={state} size={32} />
            <ThinkingOrb state={state} size={20} />
          </Figure>
        ))}
        <Figure caption="tinted">
          <ThinkingOrb state="searching" tint={TINT} />
        </Figure>
      </div>
    ),
    'Orb of a live row': <LiveOrb />,
    Glows: <Glows />,
    Liquid: <Drops />,
    'Liquid tunings': (
      <dl className={styles.tunings}>
        {Object.entries(TUNINGS).map(([name, tuning]) => (
          <Fragment key={name}>
            <dt>{name}</dt>
            <dd>
              {Object.entries(tuning)
                .map((entry) => entry.join(' '))
                .join(' · ')}
            </dd>
          </Fragment>
        ))}
      </dl>
    ),
  },
}
