import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ChatSummary } from '../../../shared/chats.ts'
import { readPref, readPrefRecord, usePref, writePref } from '../../base/prefs.ts'

function readExpandedProjects(): ReadonlySet<string> {
  const stored = readPref<unknown>('sidebarExpandedProjects', [])
  return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [])
}

interface OpenProjectsInput {
  loading: boolean
  /** The active project. The window starts with this one open and no other. */
  startProjectId: string | null
  /** The project whose new chat is on screen. */
  draftProjectId: string | null
  /** A request to open a project, honoured once. */
  expandProject: { projectId: string; nonce: number } | null
}

export function useOpenProjects({ loading, startProjectId, draftProjectId, expandProject }: OpenProjectsInput) {
  const [openIds, setOpenIds] = useState(readExpandedProjects)
  const hasStarted = useRef(false)

  // Before anything is painted, so that no project is seen opening or closing by itself.
  useLayoutEffect(() => {
    if (loading || startProjectId === null || hasStarted.current) return
    hasStarted.current = true
    setOpenIds(new Set([startProjectId]))
  }, [loading, startProjectId])

  useLayoutEffect(() => {
    if (draftProjectId) setOpenIds((ids) => new Set(ids).add(draftProjectId))
  }, [draftProjectId])
  useLayoutEffect(() => {
    if (expandProject) setOpenIds((ids) => new Set(ids).add(expandProject.projectId))
  }, [expandProject])

  const isFirst = useRef(true)
  useEffect(() => {
    if (!isFirst.current) writePref('sidebarExpandedProjects', [...openIds])
    isFirst.current = false
  }, [openIds])

  const toggle = (projectId: string) =>
    setOpenIds((ids) => {
      const next = new Set(ids)
      if (!next.delete(projectId)) next.add(projectId)
      return next
    })
  return { openIds, toggle }
}

const SEEN_ERRORS = 'sidebarSeenErrors'
const readSeenErrors = () => readPrefRecord(SEEN_ERRORS) as Record<string, number>

/** Up to which change of each chat the user has seen its errors. Those of the chat on screen count as seen. */
export function useSeenErrors(activeChat: ChatSummary | undefined): Record<string, number> {
  const seen = usePref(SEEN_ERRORS, readSeenErrors)
  useEffect(() => {
    if (!activeChat?.errored || (seen[activeChat.id] ?? 0) >= activeChat.updatedAt) return
    writePref(SEEN_ERRORS, { ...seen, [activeChat.id]: activeChat.updatedAt })
  }, [activeChat, seen])
  return seen
}
