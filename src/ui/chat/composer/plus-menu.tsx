import { type RefObject, useEffect, useState } from 'react'
import { UNCONNECTED_ID } from '../../../shared/chats.ts'
import { imageAttachmentRefusal } from '../../../shared/models.ts'
import { tesselyn } from '../../base/bridges.ts'
import { IconPaperclip, IconPlan, IconPlus } from '../../base/icons.tsx'
import { THEMES } from '../../base/place-themes.ts'
import { useFields, useStore } from '../../base/store.ts'
import { IconButton } from '../../controls/button.tsx'
import { Menu, MenuCheckItem, MenuGroup, MenuItem, MenuSeparator } from '../../controls/menu.tsx'
import type { ChatController } from '../panel/controller.ts'
import { shownPlanMode } from '../panel/panel-state.ts'
import styles from './plus-menu.module.css'

/** The menu does not offer "no style", with which the agent chooses the look by itself. */
const STYLES = THEMES.filter(({ id }) => id !== 'none')
type StyleId = (typeof STYLES)[number]['id']

/** Chats without a place have nothing that could keep a style. */
const canCarryStyle = (placeKey?: string): placeKey is string => Boolean(placeKey) && placeKey !== UNCONNECTED_ID

async function loadPlaceThemeId(placeKey: string | undefined, projectId: string): Promise<StyleId | undefined> {
  if (!canCarryStyle(placeKey)) return undefined
  const [first] = await tesselyn().getPlaceCapabilities(placeKey, projectId)
  return STYLES.find(({ id }) => id === first)?.id
}

/** The style in which the agent builds user interfaces in the place. It is read anew whenever the menu opens. */
function usePlaceTheme(placeKey: string | undefined, projectId: string, open: boolean) {
  const [stored, setStored] = useState<StyleId>()
  const [busy, setBusy] = useState(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat may have changed it while the menu was closed
  useEffect(() => {
    let isLatest = true
    const show = (id?: StyleId) => isLatest && setStored(id)
    loadPlaceThemeId(placeKey, projectId).then(show, () => show())
    return () => {
      isLatest = false
    }
  }, [placeKey, projectId, open])

  /** Picking the style that is already set removes it. */
  async function pick(id: StyleId) {
    if (!canCarryStyle(placeKey)) return
    const wanted = id === stored ? undefined : id
    setBusy(true)
    try {
      const changed = await tesselyn().setPlaceCapability(placeKey, wanted ?? null, projectId)
      if (changed.ok) setStored(wanted)
    } catch (cause) {
      console.warn('[chat] UI style not changed', { placeKey, cause })
    } finally {
      setBusy(false)
    }
  }
  return { stored, pick, isLocked: busy || !canCarryStyle(placeKey) }
}

interface PlusMenuProps {
  panel: ChatController
  /** Where the user goes on writing. */
  field: RefObject<HTMLElement | null>
  onPickFiles: () => void
}

/** What can be added to a message, and how the agent shall go about it. */
export function ComposerPlusMenu({ panel, field, onPickFiles }: PlusMenuProps) {
  const { activeModel, placeKey, projectId } = useFields(panel, 'activeModel', 'placeKey', 'projectId')
  const planMode = useStore(panel, shownPlanMode)
  const [open, setOpen] = useState(false)
  const theme = usePlaceTheme(placeKey, projectId, open)
  const readsText = imageAttachmentRefusal(activeModel?.id ?? '', 1, activeModel) !== undefined

  return (
    <Menu
      open={open}
      onOpenChange={setOpen}
      side="top"
      sideOffset={8}
      wide
      finalFocus={field}
      trigger={
        <IconButton
          label={planMode ? 'Plan mode is on' : 'Add'}
          spokenLabel={planMode ? 'Add. Plan mode is on' : 'Add'}
          tooltipSide="top"
          className={styles.trigger}
          data-plan-mode={planMode}
        >
          {planMode ? <IconPlan /> : <IconPlus />}
        </IconButton>
      }
    >
      {/* The system's own window would take the focus from the menu while it closes. */}
      <MenuItem icon={<IconPaperclip />} onClick={() => setTimeout(readsText ? panel.refuseImages : onPickFiles)}>
        {readsText ? <span className={styles.muted}>Attach files (text-only model)</span> : 'Attach files'}
      </MenuItem>
      <MenuCheckItem icon={<IconPlan />} closesMenu checked={planMode} onChange={(on) => void panel.togglePlanMode(on)}>
        Plan mode
      </MenuCheckItem>
      <MenuSeparator />
      <MenuGroup label="UI style">
        {STYLES.map(({ id, title, swatch }) => (
          <MenuCheckItem
            key={id}
            icon={<span className={styles.swatch} style={{ background: swatch }} />}
            disabled={theme.isLocked}
            checked={theme.stored === id}
            onChange={() => void theme.pick(id)}
          >
            {title}
          </MenuCheckItem>
        ))}
      </MenuGroup>
    </Menu>
  )
}
