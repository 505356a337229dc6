import { Toggle } from '@base-ui/react/toggle'
import { ToggleGroup } from '@base-ui/react/toggle-group'
import type { ReactElement, ReactNode } from 'react'
import styles from './choice-group.module.css'
import { Tooltip } from './tooltip.tsx'

interface ChoiceGroupProps<Value extends string, Option> {
  /** Names the group to a screen reader. */
  label: string
  value: Value
  options: readonly Option[]
  onChange: (value: Value) => void
  disabled?: boolean
}

interface SegmentOption<Value> {
  value: Value
  label: string
  /** Shown in place of the label, which then becomes the tooltip. */
  icon?: ReactNode
}

/** One choice out of a few, all of them in sight. */
export const Segments = <Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
}: ChoiceGroupProps<Value, SegmentOption<Value>>) => (
  <ToggleGroup className={styles.segments} aria-label={label} value={[value]} disabled={disabled}>
    {options.map((option) => {
      const segment = (
        <Toggle
          key={option.value}
          value={option.value}
          className={styles.segment}
          data-icon-only={option.icon ? true : undefined}
          aria-label={option.label}
          onClick={() => onChange(option.value)}
        >
          {option.icon ?? option.label}
        </Toggle>
      )
      return option.icon ? withTooltip(option, segment) : segment
    })}
  </ToggleGroup>
)

interface SwatchOption<Value> {
  value: Value
  label: string
  color: string
}

export const Swatches = <Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
}: ChoiceGroupProps<Value, SwatchOption<Value>>) => (
  <ToggleGroup className={styles.swatches} aria-label={label} value={[value]} disabled={disabled}>
    {options.map((option) =>
      withTooltip(
        option,
        <Toggle
          value={option.value}
          className={styles.swatch}
          style={{ '--swatch': option.color }}
          aria-label={option.label}
          onClick={() => onChange(option.value)}
        />,
      ),
    )}
  </ToggleGroup>
)

const withTooltip = ({ value, label }: { value: string; label: string }, choice: ReactElement) => (
  <Tooltip key={value} label={label} side="top">
    {choice}
  </Tooltip>
)
