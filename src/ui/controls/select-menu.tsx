import { Menu as Base } from '@base-ui/react/menu'
import { Fragment, type ReactNode, useId } from 'react'
import { IconCheck, IconChevronDown } from '../base/icons.tsx'
import menuStyles from './menu.module.css'
import { type MenuPlace, MenuPopup } from './menu.tsx'
import styles from './select-menu.module.css'
import { SpokenLabel } from './spoken.tsx'
import { Tooltip } from './tooltip.tsx'

export interface SelectMenuOption<Value extends string = string> {
  value: Value
  label: ReactNode
  icon?: ReactNode
  badge?: ReactNode
  /** Second line. */
  detail?: string
  metrics?: ReactNode
  tooltip?: string
  disabled?: boolean
  /** Heading above the first option of each group. */
  group?: string
}

const MENU_HEAD = {
  mode: 'Mode',
  permission: 'Edits',
  model: 'Model',
  runmode: 'Permissions',
  'runmode-review': 'Permissions',
  settings: undefined,
}

interface SelectMenuProps<Value extends string> extends Omit<MenuPlace, 'sideOffset'> {
  value: Value
  options: readonly SelectMenuOption<Value>[]
  /** Also called when the current option is chosen again. */
  onChange: (value: Value) => void
  disabled?: boolean
  ariaLabel: string
  kind: keyof typeof MENU_HEAD
  open?: boolean
  onOpenChange?: (open: boolean) => void
  triggerIcon?: ReactNode
  triggerTooltip?: string
  wide?: boolean
  /** Puts focus where typing goes on; otherwise it returns to the trigger. */
  restoreFocus?: () => void
}

export function SelectMenu<Value extends string>({
  value,
  options,
  onChange,
  disabled,
  ariaLabel,
  kind,
  open,
  onOpenChange,
  triggerIcon,
  triggerTooltip,
  wide,
  side = 'top',
  align = 'start',
  restoreFocus,
}: SelectMenuProps<Value>) {
  const current = options.find((option) => option.value === value) ?? options[0]
  const head = options[0]?.group ? undefined : MENU_HEAD[kind]
  const id = useId()
  const trigger = (
    <Base.Trigger id={id} className={styles.trigger} data-kind={kind} aria-describedby={`${id}-current`}>
      {triggerIcon ?? current?.icon}
      <span id={`${id}-current`} className={styles.current}>
        {current?.label ?? value}
      </span>
      <IconChevronDown size={14} />
    </Base.Trigger>
  )
  const passFocusOn = () => {
    restoreFocus?.()
    return false
  }

  return (
    // The settings are a dialog, which holds the page still already.
    <Base.Root disabled={disabled} open={open} onOpenChange={onOpenChange} modal={kind !== 'settings'}>
      <SpokenLabel htmlFor={id}>{ariaLabel}</SpokenLabel>
      {triggerTooltip ? (
        <Tooltip label={triggerTooltip} side="top">
          {trigger}
        </Tooltip>
      ) : (
        trigger
      )}
      <MenuPopup side={side} align={align} wide={wide} finalFocus={restoreFocus && passFocusOn}>
        {head && <div className={menuStyles.head}>{head}</div>}
        <Base.RadioGroup value={current?.value}>
          {options.map((option, index) => (
            <Fragment key={option.value}>
              {option.group && option.group !== options[index - 1]?.group && (
                <div className={menuStyles.head}>{option.group}</div>
              )}
              <Option option={option} isCurrent={option === current} onChoose={() => onChange(option.value)} />
            </Fragment>
          ))}
        </Base.RadioGroup>
      </MenuPopup>
    </Base.Root>
  )
}

interface OptionProps {
  option: SelectMenuOption
  isCurrent: boolean
  onChoose: () => void
}

function Option({ option, isCurrent, onChoose }: OptionProps) {
  const { value, label, icon, badge, detail, metrics, tooltip, disabled } = option
  const item = (
    <Base.RadioItem
      value={value}
      disabled={disabled}
      className={`${menuStyles.item} ${styles.option}`}
      closeOnClick
      onClick={onChoose}
    >
      {icon}
      <span className={styles.words}>
        <span className={styles.first}>
          {label}
          {badge}
        </span>
        {(detail || metrics) && (
          <span className={styles.second}>
            {detail}
            {metrics}
          </span>
        )}
      </span>
      <span className={menuStyles.check}>{isCurrent && <IconCheck size={14} />}</span>
    </Base.RadioItem>
  )
  return tooltip ? (
    <Tooltip label={tooltip} side="right">
      {item}
    </Tooltip>
  ) : (
    item
  )
}
