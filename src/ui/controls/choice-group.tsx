import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import { Toggle } from '@base-ui/react/toggle'
import { ToggleGroup } from '@base-ui/react/toggle-group'
import type { CSSProperties, ReactNode } from 'react'
import styles from './choice-group.module.css'
import { Tooltip } from './tooltip.tsx'

interface Option<Value> {
  value: Value
  label: string
}

interface ChoiceGroupProps<Value extends string, Choice extends Option<Value>> {
  /** Names the group to a screen reader. */
  label: string
  value: Value
  options: readonly Choice[]
  onChange: (value: Value) => void
  disabled?: boolean
  /** For a question in a form: the arrow keys then choose, too. Otherwise they are buttons, one of them pressed. */
  asRadios?: boolean
}

interface ChoiceLook {
  className?: string
  style?: CSSProperties
  children?: ReactNode
  /** The choice shows its icon, and its label as a tooltip. */
  'data-icon-only'?: true
}

interface LookProps<Choice> {
  className?: string
  lookOf: (option: Choice) => ChoiceLook
}

function ChoiceGroup<Value extends string, Choice extends Option<Value>>(
  props: ChoiceGroupProps<Value, Choice> & LookProps<Choice>,
) {
  const { label, value, options, onChange, disabled, asRadios, className, lookOf } = props
  const choices = options.map((option) => {
    const look = { ...lookOf(option), value: option.value, 'aria-label': option.label }
    const choice = asRadios ? (
      <Radio.Root key={option.value} {...look} />
    ) : (
      <Toggle key={option.value} {...look} onClick={() => onChange(option.value)} />
    )
    return look['data-icon-only'] ? (
      <Tooltip key={option.value} label={option.label} side="top">
        {choice}
      </Tooltip>
    ) : (
      choice
    )
  })
  const group = { className, disabled, 'aria-label': label, children: choices }
  return asRadios ? (
    <RadioGroup {...group} value={value} onValueChange={(chosen) => onChange(chosen)} />
  ) : (
    <ToggleGroup {...group} value={[value]} />
  )
}

/** One choice out of a few, all of them in sight. An option's icon is shown in place of its label. */
export const Segments = <Value extends string>(
  props: ChoiceGroupProps<Value, Option<Value> & { icon?: ReactNode }>,
) => (
  <ChoiceGroup
    {...props}
    className={styles.segments}
    lookOf={({ label, icon }) => ({
      className: styles.segment,
      children: icon ?? label,
      'data-icon-only': icon ? true : undefined,
    })}
  />
)

export const Swatches = <Value extends string>(props: ChoiceGroupProps<Value, Option<Value> & { color: string }>) => (
  <ChoiceGroup
    {...props}
    className={styles.swatches}
    lookOf={({ color }) => ({ className: styles.swatch, style: { '--swatch': color }, 'data-icon-only': true })}
  />
)
