import { useEffectEvent, useLayoutEffect, useMemo, useState } from 'react'
import { isComposing } from '../../base/keybindings.ts'
import { useStore } from '../../base/store.ts'
import { focusComposer } from '../../chat/composer/focus.ts'
import { isInPopup } from '../../controls/popups.ts'
import { layoutOf } from './layout.ts'
import { useWindowWidth } from './use-window-state.ts'
import type { Workspace } from './workspace.ts'

/** Escape closes a column that lies over the chat. It must not also reject the review card behind it. */
function useCloseOnEscape(isFloating: boolean, close: () => void) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    // Dialogs, menus and the rename field have their own use for the key.
    const isTaken = isInPopup(event.target) || event.target instanceof HTMLInputElement || isComposing(event)
    if (!isFloating || event.key !== 'Escape' || isTaken) return
    event.stopImmediatePropagation()
    close()
  })
  // A layout effect, so that this listener is registered before those of the chat panels.
  useLayoutEffect(() => {
    const listen = (event: KeyboardEvent) => press(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])
}

/** The columns beside the chat as they show now, and the rail's element, into which the chat on screen draws. */
export function useColumns({ store, floatSidebar, closeRail }: Workspace['columns'], hasChat: boolean) {
  const chosen = useStore(store, (state) => state)
  const layout = layoutOf({ ...chosen, windowWidth: useWindowWidth(), hasChat })
  const sidebarFloats = chosen.sidebarFloats && layout.isNarrow
  useLayoutEffect(() => {
    if (!layout.isNarrow) floatSidebar(false)
  }, [layout.isNarrow, floatSidebar])

  const isFloating = sidebarFloats || layout.railFloats
  function closeFloating() {
    if (sidebarFloats) floatSidebar(false)
    if (layout.railFloats) closeRail()
  }
  useCloseOnEscape(isFloating, closeFloating)

  // When the column that had the focus closes, the composer gets it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then is the focus lost
  useLayoutEffect(() => {
    const { activeElement, body } = document
    if (activeElement === body || activeElement?.closest('[hidden]')) focusComposer()
  }, [layout.sidebarShows, sidebarFloats, layout.railShows])

  const [element, setRailElement] = useState<HTMLElement | null>(null)
  const { railTab: tab, openDelegateRequest } = chosen
  const rail = useMemo(() => element && { element, tab, openDelegateRequest }, [element, tab, openDelegateRequest])
  return { ...chosen, ...layout, sidebarFloats, isFloating, closeFloating, rail, setRailElement }
}
