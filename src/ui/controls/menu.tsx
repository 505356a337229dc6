import { Menu as Base } from '@base-ui/react/menu'
import { type MouseEvent, type ReactElement, type ReactNode, type Ref, useEffect, useRef } from 'react'
import { IconCheck, IconChevron, IconMore } from '../base/icons.tsx'
import { createStore, useStore } from '../base/store.ts'
import { Button } from './button.tsx'
import styles from './menu.module.css'
import { type FinalFocus, unlessInDialog } from './popups.ts'

export interface MenuPlace {
  side?: 'top' | 'bottom' | 'left' | 'right'
  align?: 'start' | 'center' | 'end'
  sideOffset?: number
}

export interface MenuPopupProps extends MenuPlace {
  wide?: boolean
  /** Where focus goes when the menu closes; by itself it goes back to what opened the menu. */
  finalFocus?: FinalFocus
  /** What it opens beside, when no trigger says so. */
  anchor?: Base.Positioner.Props['anchor']
  ref?: Ref<HTMLDivElement>
  children: ReactNode
}

export const MenuPopup = ({
  side = 'bottom',
  align = 'start',
  sideOffset = 6,
  wide,
  finalFocus,
  anchor,
  ref,
  children,
}: MenuPopupProps) => (
  <Base.Portal>
    <Base.Positioner {...{ side, align, sideOffset, anchor }} collisionPadding={12}>
      <Base.Popup
        ref={ref}
        className={styles.popup}
        data-wide={wide || undefined}
        finalFocus={unlessInDialog(finalFocus)}
      >
        {children}
      </Base.Popup>
    </Base.Positioner>
  </Base.Portal>
)

interface MenuProps extends MenuPopupProps {
  /** The button that opens the menu. */
  trigger: ReactElement
  open?: boolean
  onOpenChange?: (open: boolean) => void
}

export const Menu = ({ trigger, open, onOpenChange, ...popup }: MenuProps) => (
  <Base.Root open={open} onOpenChange={onOpenChange}>
    <Base.Trigger render={trigger} />
    <MenuPopup {...popup} />
  </Base.Root>
)

export interface RowMenuState<Row> {
  row: Row
  /** The row's button, which has the focus again afterwards. */
  button: HTMLElement
  /** Where the pointer asked for it, if not on the button. */
  point?: { x: number; y: number }
  isOpenedByKey?: boolean
  isOpen: boolean
}

/** One menu for the buttons of many rows: with one each, a long list would take twice as long to draw. */
export const createRowMenu = <Row,>() => createStore<RowMenuState<Row> | undefined>(undefined)
export type RowMenuStore<Row> = ReturnType<typeof createRowMenu<Row>>

interface RowMenuProps<Row> {
  menu: RowMenuStore<Row>
  /** Takes the focus instead of the row's button, if a choice has made it appear. */
  nextFocus?: () => HTMLElement | null | undefined
  /** What it offers depends on whose button opened it. */
  children: (row: Row) => ReactNode
}

export function RowMenu<Row>({ menu, nextFocus, children }: RowMenuProps<Row>) {
  const shown = useStore(menu, (state) => state)
  useEffect(() => () => menu.set(undefined), [menu])
  const popup = useRef<HTMLDivElement>(null)
  if (!shown) return null
  const { row, button, point, isOpenedByKey, isOpen } = shown
  /** Without a trigger the library cannot tell that a key has opened the menu, and highlights nothing. */
  const highlightFirst = () => isOpenedByKey && popup.current?.querySelector<HTMLElement>('[role^="menuitem"]')?.focus()
  return (
    <Base.Root
      open={isOpen}
      onOpenChange={(isOpen) => menu.set({ ...shown, isOpen })}
      onOpenChangeComplete={(isOpen) => (isOpen ? highlightFirst() : menu.set(undefined))}
    >
      <MenuPopup
        anchor={point ? { getBoundingClientRect: () => new DOMRect(point.x, point.y) } : button}
        sideOffset={point ? 0 : undefined}
        ref={popup}
        finalFocus={() => nextFocus?.() ?? button}
      >
        {children(row)}
      </MenuPopup>
    </Base.Root>
  )
}

interface RowMenuButtonProps<Row> {
  menu: RowMenuStore<Row>
  row: Row
  label: string
}

export function RowMenuButton<Row>({ menu, row, label }: RowMenuButtonProps<Row>) {
  const isOpen = useStore(menu, (state) => state?.isOpen === true && state.row === row)
  return (
    <Button
      kind="ghost"
      size="small"
      aria-label={label}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      data-popup-open={isOpen || undefined}
      data-icon-only
      // A click that comes from a key counts no presses.
      onClick={({ currentTarget, detail }) =>
        menu.set({ row, button: currentTarget, isOpenedByKey: detail === 0, isOpen: true })
      }
    >
      <IconMore />
    </Button>
  )
}

/** The second mouse button opens a row's menu where the pointer is. */
export const openAtPointer =
  <Row,>(menu: RowMenuStore<Row>, row: Row) =>
  (event: MouseEvent<HTMLElement>) => {
    const button = event.currentTarget.querySelector<HTMLElement>('[aria-haspopup="menu"]')
    if (!button) return
    event.preventDefault()
    menu.set({ row, button, point: { x: event.clientX, y: event.clientY }, isOpen: true })
  }

interface MenuItemProps {
  icon?: ReactNode
  children: ReactNode
  shortcut?: string
  /** Takes something away for good. */
  danger?: boolean
  disabled?: boolean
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

export const MenuGroup = ({ label, children }: { label: ReactNode; children: ReactNode }) => (
  <Base.Group>
    <Base.GroupLabel className={styles.head}>{label}</Base.GroupLabel>
    {children}
  </Base.Group>
)
