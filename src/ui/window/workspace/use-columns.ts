import { useLayoutEffect, useMemo, useState } from 'react'
import { useStore } from '../../base/store.ts'
import { focusComposer } from '../../chat/composer/focus.ts'
import { layoutOf } from './layout.ts'
import { useWindowWidth } from './use-window-state.ts'
import type { Workspace } from './workspace.ts'

/** The columns beside the chat as they show now, and in the rail the place in which the chat on screen draws. */
export function useColumns({ store, floatSidebar }: Workspace['columns'], hasChat: boolean) {
  const chosen = useStore(store, (state) => state)
  const layout = layoutOf({ ...chosen, windowWidth: useWindowWidth(), hasChat })
  const sidebarFloats = chosen.sidebarFloats && layout.isNarrow
  useLayoutEffect(() => {
    if (!layout.isNarrow) floatSidebar(false)
  }, [layout.isNarrow, floatSidebar])

  // Who closes a column while working in it goes on writing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then is the focus lost
  useLayoutEffect(() => {
    const { activeElement, body } = document
    if (activeElement === body || activeElement?.closest('[hidden]')) focusComposer()
  }, [layout.sidebarShows, sidebarFloats, layout.railShows])

  const [element, setRailElement] = useState<HTMLElement | null>(null)
  const { railTab: tab, openDelegateRequest } = chosen
  const rail = useMemo(() => element && { element, tab, openDelegateRequest }, [element, tab, openDelegateRequest])
  return { ...chosen, ...layout, sidebarFloats, rail, setRailElement }
}
