/*
 * Shows a dialog with a search field over the list of chats and reports the chosen one. The groups
 * become one list, the query narrows it, and only the front part of the result is drawn. One index
 * into the whole result marks the active row; arrow keys and pointer both move it, and Enter or a
 * click opens a chat. Scrolling near the end or moving the highlight down draws more rows.
 */
import { Dialog } from '@base-ui/react/dialog'
import { type KeyboardEvent, type UIEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { ChatGroup } from '../../../shared/chats.ts'
import { clamp } from '../../../shared/numbers.ts'
import { IconChat, IconSearch } from '../../base/icons.tsx'
import { isComposing, shortcutHint } from '../../base/keybindings.ts'
import { relativeTime } from '../../base/relative-time.ts'
import { useFocusAfterDialog } from '../../chat/composer/focus.ts'
import dialogStyles from '../../controls/dialog.module.css'
import { useOnceOpen } from '../../controls/once-open.ts'
import { Spoken } from '../../controls/spoken.tsx'
import styles from './command-palette.module.css'
import { matchingChats, paletteChats } from './palette-chats.ts'

/** Thousands of rows would take seconds to draw. The next ones come when somebody gets near them. */
const ROWS_AT_ONCE = 50

interface CommandPaletteProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  groups: readonly ChatGroup[]
  onSelectChat: (chatId: string) => void
}

/** Finds a chat by its name and opens it. */
export function CommandPalette({ open, onOpenChange, groups, onSelectChat }: CommandPaletteProps) {
  const { goOn, finalFocus } = useFocusAfterDialog()
  // Keyboard and pointer choices both end here. Closing the dialog without a choice does not call
  // `goOn`.
  const choose = (chatId: string) => {
    goOn()
    onSelectChat(chatId)
    onOpenChange(false)
  }
  // Until this holds, not even the root of the dialog is mounted.
  if (!useOnceOpen(open)) return null
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange}>
      <Dialog.Portal>
        <Dialog.Backdrop className={dialogStyles.backdrop} />
        <Dialog.Viewport className={dialogStyles.viewport}>
          <Dialog.Popup className={styles.popup} finalFocus={finalFocus}>
            <Dialog.Title render={<Spoken />}>Search chats</Dialog.Title>
            <ChatSearch groups={groups} onChoose={choose} />
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

interface ChatSearchProps extends Pick<CommandPaletteProps, 'groups'> {
  onChoose: (chatId: string) => void
}

function ChatSearch({ groups, onChoose }: ChatSearchProps) {
  const [query, setQuery] = useState('')
  const [active, setActive] = useState(0)
  /**
   * The list scrolls to the highlighted row only when a key moved the highlight. Under the pointer the row is in view.
   */
  const [isByKeyboard, setIsByKeyboard] = useState(false)
  // Typing and moving the highlight render often; the list is built again only when the groups
  // change.
  const chats = useMemo(() => paletteChats(groups), [groups])
  const found = matchingChats(chats, query)
  // How many rows were drawn when the user last came near the end; 0 after each new query.
  const [scrolledTo, setScrolledTo] = useState(0)
  // Starts with 50 rows. Scrolling near their end sets the mark to 50 and draws 100; a highlight
  // on index 120 draws 170. Counting from the larger of the two keeps the active row among those
  // drawn.
  const drawn = found.slice(0, Math.max(active, scrolledTo) + ROWS_AT_ONCE)
  const activeRow = useRef<HTMLButtonElement>(null)
  const results = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: looks at the row that has just become the active one
  useEffect(() => {
    // The ref is attached to the active row only, so by the time this runs it points at the new
    // one.
    if (isByKeyboard) activeRow.current?.scrollIntoView({ block: 'nearest' })
  }, [active, isByKeyboard])

  // A new query can shorten the list, so the highlight returns to the first row. With the keyboard
  // flag off the effect does not scroll, which is why the list is sent to the top by hand.
  const type = (text: string) => {
    setQuery(text)
    setActive(0)
    setScrolledTo(0)
    setIsByKeyboard(false)
    results.current?.scrollTo(0, 0)
  }
  const drawMore = ({ currentTarget: list }: UIEvent) => {
    // True when less than one visible height remains below. With 400 pixels shown of 2,000, that
    // is from a scroll position above 1,200. Once the whole result is drawn, the mark settles at
    // its length and nothing changes.
    if (list.scrollTop + 2 * list.clientHeight > list.scrollHeight) setScrolledTo(drawn.length)
  }
  const choose = (index: number) => {
    // Guards against an index that has no chat, for example after the groups have shrunk.
    const chat = found[index]
    if (chat) onChoose(chat.id)
  }
  const steer = (event: KeyboardEvent<HTMLInputElement>) => {
    // Enter and the arrows belong to the input method while it composes.
    if (found.length === 0 || isComposing(event.nativeEvent)) return
    // Any key but the two arrows gives undefined and goes on to the Enter check or to the field
    // itself.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      // Keeps the arrows from moving the caret in the field; the lines below put it at the end of
      // the text.
      event.preventDefault()
      const end = event.currentTarget.value.length
      event.currentTarget.setSelectionRange(end, end)
      setIsByKeyboard(true)
      // Stops at both ends instead of going round.
      setActive(clamp(active + step, 0, found.length - 1))
    } else if (event.key === 'Enter') {
      event.preventDefault()
      choose(active)
    }
  }

  // The focus stays in the field: rows cannot be tabbed to, and the active one is announced
  // through `aria-activedescendant`. Each row also states its position and the size of the whole
  // result, because the undrawn rows are not in the document to be counted. Any pointer movement
  // over the list turns the keyboard flag off, so hovering does not make it scroll.
  return (
    <>
      <label className={styles.search}>
        <IconSearch />
        <input
          type="text"
          role="combobox"
          aria-label="Search chats"
          aria-expanded={found.length > 0}
          aria-controls="palette-chats"
          aria-activedescendant={found[active] && `palette-${found[active].id}`}
          placeholder="Search chats…"
          autoComplete="off"
          spellCheck={false}
          value={query}
          onChange={(event) => type(event.target.value)}
          onKeyDown={steer}
        />
      </label>
      {found.length === 0 ? (
        <div className={styles.none} role="status">
          {query.trim() ? (
            `No matches for “${query.trim()}”`
          ) : (
            <>
              No chats yet
              <span>{shortcutHint('⌘N')} for a new chat</span>
            </>
          )}
        </div>
      ) : (
        <div ref={results} className={styles.results} onPointerMove={() => setIsByKeyboard(false)} onScroll={drawMore}>
          {!query.trim() && <p className={styles.head}>Recent</p>}
          <div id="palette-chats" role="listbox" aria-label="Chats">
            {drawn.map(({ id, title, projectName, updatedAt }, index) => (
              <button
                key={id}
                ref={index === active ? activeRow : undefined}
                id={`palette-${id}`}
                type="button"
                role="option"
                tabIndex={-1}
                aria-selected={index === active}
                aria-setsize={found.length}
                aria-posinset={index + 1}
                className={styles.chat}
                // Not on entering: a row that appears under a still pointer must not take the highlight.
                onPointerMove={() => setActive(index)}
                onClick={() => choose(index)}
              >
                <IconChat />
                <span className={styles.name}>{title}</span>
                <span className={styles.detail}>
                  {projectName} · {relativeTime(updatedAt)}
                </span>
              </button>
            ))}
          </div>
        </div>
      )}
    </>
  )
}
