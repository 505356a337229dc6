/*
 * Searches the visible chat log, marks the matches and steps through them. The hook keeps whether
 * the bar is open and what had the focus before; the bar keeps the query and the matches. Each new
 * query or chat scans the log and scrolls to the first match, while later changes of the log only
 * refresh the marks and the count. Scans and steps both end in the same function, which updates
 * highlights, ref, state and scroll position together.
 */
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { IconArrowDown, IconArrowUp, IconClose } from '../../base/icons.tsx'
import { isComposing } from '../../base/keybindings.ts'
import { focusComposer } from '../../chat/composer/focus.ts'
import { IconButton } from '../../controls/button.tsx'
import {
  activeChatLog,
  clearHighlights,
  collectRanges,
  highlight,
  highlightCurrent,
  scrollToRange,
} from './chat-log.ts'
import styles from './find-bar.module.css'
import { clampIndex, stepIndex } from './find-matches.ts'

/** A streaming answer changes the log many times a second. */
const RESCAN_MS = 150

/** The find bar of the chat on screen, and the operation that opens it or goes back to its field. */
export function useFindBar(chatId: string | null) {
  const [opened, setOpened] = useState<{ restoreFocus: Element | null }>()
  const field = useRef<HTMLInputElement>(null)
  return {
    find() {
      // A second call while the bar is open only selects the query, so the element that gets the
      // focus back stays the first one.
      if (opened) field.current?.select()
      else setOpened({ restoreFocus: document.activeElement })
    },
    findBar: opened && <FindBar {...opened} chatId={chatId} field={field} onClose={() => setOpened(undefined)} />,
  }
}

interface FindBarProps {
  chatId: string | null
  field: RefObject<HTMLInputElement | null>
  /** What had the focus before, and gets it back. */
  restoreFocus: Element | null
  onClose: () => void
}

/** Searches what the chat on screen shows. */
export function FindBar({ chatId, field, restoreFocus, onClose }: FindBarProps) {
  const [query, setQuery] = useState('')
  const [position, setPosition] = useState({ index: -1, total: 0 })
  // The matches live in a ref because the delayed rescan outlasts the render that set it up; from
  // state it would read an old index. The state above only feeds the count and the buttons.
  const found = useRef({ ranges: [] as StaticRange[], index: -1 })

  const show = (ranges: StaticRange[], index: number, scrolls: boolean) => {
    // A step passes the same array again, so all the marks are set anew only after a scan.
    if (ranges !== found.current.ranges) highlight(ranges)
    // Index -1 yields undefined here, which removes the current mark.
    highlightCurrent(ranges[index])
    found.current = { ranges, index }
    setPosition({ index, total: ranges.length })
    const log = activeChatLog()
    if (scrolls && ranges[index] && log) scrollToRange(ranges[index], log)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat is searched anew
  useEffect(() => {
    const log = activeChatLog()
    const scan = (keptIndex: number, scrolls: boolean) => {
      const ranges = log ? collectRanges(log, query) : []
      show(ranges, clampIndex(keptIndex, ranges.length), scrolls)
    }
    scan(0, true)
    // The scan above has already cleared the marks of the previous query, so an empty one needs
    // nothing more.
    if (!log || !query) return

    let timer: number | undefined
    // Each change starts the wait again: changes at 0, 100 and 200 ms give one scan at about 350
    // ms. It keeps the index and does not scroll, so the reader's place is left alone.
    const changes = new MutationObserver(() => {
      window.clearTimeout(timer)
      timer = window.setTimeout(() => scan(found.current.index, false), RESCAN_MS)
    })
    // `hidden` is the attribute the scan goes by when it skips elements. Highlights do not alter
    // the DOM, so a scan does not set off another.
    changes.observe(log, { childList: true, characterData: true, attributeFilter: ['hidden'], subtree: true })
    return () => {
      changes.disconnect()
      window.clearTimeout(timer)
    }
  }, [query, chatId])
  // Returned as the cleanup: the highlights belong to the document and would outlast the bar.
  useEffect(() => clearHighlights, [])
  useEffect(() => field.current?.select(), [field])

  const step = (direction: 1 | -1) => {
    // Read from the ref, so a step starts from the latest scan. Without matches the index stays
    // -1.
    const { ranges, index } = found.current
    show(ranges, stepIndex(index, ranges.length, direction), true)
  }
  const close = () => {
    onClose()
    // Meanwhile another chat may be on screen.
    if (restoreFocus instanceof HTMLElement && restoreFocus.checkVisibility()) restoreFocus.focus()
    else focusComposer()
  }
  const closeOnEscape = (event: KeyboardEvent) => {
    // During composition Escape belongs to the input method. The handler sits on the whole bar, so
    // Escape also works from its buttons.
    if (event.key !== 'Escape' || isComposing(event.nativeEvent)) return
    event.preventDefault()
    event.stopPropagation()
    close()
  }
  // Bound to the field alone, so that Enter on a focused button still presses that button.
  const stepOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return
    event.preventDefault()
    step(event.shiftKey ? -1 : 1)
  }

  return (
    <search className={styles.bar} onKeyDown={closeOnEscape}>
      <input
        ref={field}
        className={styles.field}
        aria-label="Find in chat"
        placeholder="Find in chat"
        spellCheck={false}
        autoComplete="off"
        // biome-ignore lint/a11y/noAutofocus: opened to type in
        autoFocus
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={stepOnEnter}
      />
      <span className={styles.count} role="status">
        {query && (position.total > 0 ? `${position.index + 1} of ${position.total}` : 'No results')}
      </span>
      <IconButton label="Previous match" shortcut="⇧↵" disabled={position.total === 0} onClick={() => step(-1)}>
        <IconArrowUp />
      </IconButton>
      <IconButton label="Next match" shortcut="↵" disabled={position.total === 0} onClick={() => step(1)}>
        <IconArrowDown />
      </IconButton>
      <IconButton label="Close" spokenLabel="Close find" shortcut="Esc" onClick={close}>
        <IconClose />
      </IconButton>
    </search>
  )
}
