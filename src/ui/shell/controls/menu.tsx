/*
 * Wraps the library's menu so that menus share one look, one placement logic and one marker class.
 * Plain menus, row menus and submenus all draw through `MenuPopup`, and the item components go
 * inside it. A row menu is split in three: a handle that is created once, a `RowMenu` that holds
 * the popup, and any number of buttons that open it and pass their row along as payload.
 */
import { Menu as Base } from '@base-ui/react/menu'
import type { ReactElement, ReactNode } from 'react'
import { IconCheck, IconChevron } from '../icons.tsx'
import styles from './menu.module.css'

/** Marks everything that opens as a menu, wherever in the document it is drawn. */
const MENU_CLASS = 'dropdown-menu'

/**
 * Popups are drawn in a portal, so looking inside the opener's element would not find them; this
 * climbs from the target to the marker class instead. Null and targets that are not elements, such
 * as the document, give false.
 */
export const isSelectMenuTarget = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(`.${MENU_CLASS}`) !== null

export interface MenuPlace {
  side?: 'top' | 'bottom' | 'left' | 'right'
  align?: 'start' | 'center' | 'end'
  /**
   * In pixels, measured from the trigger: 6 unless given, 4 for submenus.
   */
  sideOffset?: number
}

export interface MenuPopupProps extends MenuPlace {
  wide?: boolean
  /** Where focus goes when the menu closes; by itself it goes back to what opened the menu. */
  finalFocus?: Base.Popup.Props['finalFocus']
  children: ReactNode
}

/**
 * `wide || undefined` leaves the attribute out when it is off; `data-wide="false"` would still
 * match a selector that only asks for the attribute.
 */
export const MenuPopup = ({
  side = 'bottom',
  align = 'start',
  sideOffset = 6,
  wide,
  finalFocus,
  children,
}: MenuPopupProps) => (
  <Base.Portal>
    <Base.Positioner className={MENU_CLASS} {...{ side, align, sideOffset }} collisionPadding={12}>
      <Base.Popup className={styles.popup} data-wide={wide || undefined} finalFocus={finalFocus}>
        {children}
      </Base.Popup>
    </Base.Positioner>
  </Base.Portal>
)

interface MenuProps extends MenuPopupProps {
  /** The button that opens the menu. */
  trigger: ReactElement
  /**
   * Left out, the menu keeps its own open state. Once given, the caller has to follow
   * `onOpenChange`, or the menu stays as it is.
   */
  open?: boolean
  onOpenChange?: (open: boolean) => void
}

/**
 * The trigger element is itself turned into the menu button, not wrapped in one, so a custom
 * component has to pass on the props and the ref it receives.
 */
export const Menu = ({ trigger, open, onOpenChange, ...popup }: MenuProps) => (
  <Base.Root open={open} onOpenChange={onOpenChange}>
    <Base.Trigger render={trigger} />
    <MenuPopup {...popup} />
  </Base.Root>
)

/** One menu for the buttons of many rows, which are lighter for it. What it offers depends on whose button opened it. */
export const createRowMenu = <Row,>() => Base.createHandle<Row>()
export type RowMenuHandle<Row> = Base.Handle<Row>

interface RowMenuProps<Row> extends Omit<MenuPopupProps, 'children'> {
  /**
   * Has to be the same handle that the buttons get, since nothing else ties them together.
   */
  menu: RowMenuHandle<Row>
  children: (row: Row) => ReactNode
}

/**
 * There is no payload until a button has opened the menu, so `children` is not called before then.
 * A row may therefore be null, 0 or empty text, but not undefined.
 */
export const RowMenu = <Row,>({ menu, children, ...popup }: RowMenuProps<Row>) => (
  <Base.Root handle={menu}>
    {({ payload }) => <MenuPopup {...popup}>{payload !== undefined && children(payload)}</MenuPopup>}
  </Base.Root>
)

interface RowMenuButtonProps<Row> {
  menu: RowMenuHandle<Row>
  row: Row
  id?: string
  /** The button. */
  children: ReactElement
}

export const RowMenuButton = <Row,>({ menu, row, id, children }: RowMenuButtonProps<Row>) => (
  <Base.Trigger handle={menu} payload={row} id={id} render={children} />
)

interface MenuItemProps {
  icon?: ReactNode
  children: ReactNode
  shortcut?: string
  /** Takes something away for good. */
  danger?: boolean
  disabled?: boolean
  /**
   * For items that are used several times in a row; without it a click closes the menu.
   */
  keepOpen?: boolean
  onClick?: () => void
}

export const MenuItem = ({ icon, children, shortcut, danger, disabled, keepOpen, onClick }: MenuItemProps) => (
  <Base.Item
    className={styles.item}
    data-danger={danger || undefined}
    disabled={disabled}
    closeOnClick={!keepOpen}
    onClick={onClick}
  >
    {icon}
    <span className={styles.label}>{children}</span>
    {shortcut && <span className={styles.shortcut}>{shortcut}</span>}
  </Base.Item>
)

interface MenuCheckItemProps extends Pick<MenuItemProps, 'icon' | 'children' | 'disabled'> {
  checked: boolean
  /**
   * Receives the new value; the tick changes only when the caller passes it back as `checked`.
   */
  onChange: (checked: boolean) => void
  /** Otherwise the menu stays open for more changes. */
  closesMenu?: boolean
}

export const MenuCheckItem = ({ icon, children, disabled, checked, onChange, closesMenu }: MenuCheckItemProps) => (
  <Base.CheckboxItem
    className={styles.item}
    disabled={disabled}
    checked={checked}
    onCheckedChange={onChange}
    closeOnClick={closesMenu}
  >
    {icon}
    <span className={styles.label}>{children}</span>
    <span className={styles.check}>{checked && <IconCheck size={14} />}</span>
  </Base.CheckboxItem>
)

interface SubmenuProps extends Pick<MenuItemProps, 'icon' | 'disabled'> {
  label: ReactNode
  children: ReactNode
}

/**
 * Its popup carries the marker class too, so `isSelectMenuTarget` also holds for clicks inside a
 * submenu.
 */
export const Submenu = ({ icon, disabled, label, children }: SubmenuProps) => (
  <Base.SubmenuRoot>
    <Base.SubmenuTrigger className={styles.item} disabled={disabled}>
      {icon}
      <span className={styles.label}>{label}</span>
      <IconChevron size={14} />
    </Base.SubmenuTrigger>
    <MenuPopup side="right" sideOffset={4}>
      {children}
    </MenuPopup>
  </Base.SubmenuRoot>
)

export const MenuSeparator = () => <Base.Separator className={styles.separator} />

/**
 * The label has to sit inside the group, which takes its accessible name from it.
 */
export const MenuGroup = ({ label, children }: { label: ReactNode; children: ReactNode }) => (
  <Base.Group>
    <Base.GroupLabel className={styles.head}>{label}</Base.GroupLabel>
    {children}
  </Base.Group>
)
