/*
 * Lists the key bindings and lets each one be recorded anew. A click stores the action's id in
 * `useRecording`, whose effect then takes the keyboard until a binding is read, Escape is pressed
 * or the pointer goes down elsewhere. A new binding is written to the preferences, which the
 * section reads through `usePref`. The global shortcut is released while recording and registered
 * again from the stored value afterwards.
 */
import { useEffect, useState } from 'react'
import { tesselyn } from '../base/bridges.ts'
import {
  bindingFromEvent,
  bindingParts,
  globalAccelerator,
  KEYBINDING_META,
  type KeybindingId,
  readKeybindings,
  resetKeybindings,
  writeKeybindings,
} from '../base/keybindings.ts'
import { usePref } from '../base/prefs.ts'
import { Button } from '../controls/button.tsx'
import { KbdHints } from '../controls/key-cap.tsx'
import { SettingsBlock, SettingsRow, SettingsSection } from '../controls/rows.tsx'
import styles from './sections.module.css'

/** While an action is set, every key press goes to it and nowhere else. */
function useRecording() {
  const [recording, setRecording] = useState<KeybindingId>()

  useEffect(() => {
    if (!recording) return
    const record = (event: KeyboardEvent) => {
      // Stopped before anything is decided, so that a press without a binding does not act on the
      // page either.
      event.preventDefault()
      event.stopImmediatePropagation()
      // The Enter that started the recording may still be held down.
      const binding = event.repeat ? undefined : bindingFromEvent(event)
      // A press that gives no binding leaves the recording on and waits for the next one.
      if (!binding) return
      // Escape only ends the recording, whatever is held with it, so no binding can contain it.
      // The other bindings are read afresh and kept.
      if (event.key !== 'Escape') writeKeybindings({ ...readKeybindings(), [recording]: binding })
      setRecording(undefined)
    }
    const stopElsewhere = ({ target }: PointerEvent) => {
      // A press on the recording button is left to its click, which switches the recording off.
      // Ended here already, the same click would start it again.
      if (!(target instanceof Element && target.closest('[data-recording="true"]'))) setRecording(undefined)
    }
    const listeners = new AbortController()
    window.addEventListener('keydown', record, { capture: true, signal: listeners.signal })
    window.addEventListener('pointerdown', stopElsewhere, { capture: true, signal: listeners.signal })
    // The system would otherwise take the keys of the global shortcut before the page sees them.
    void tesselyn().setFocusNeedsInputShortcut(null)
    return () => {
      // Runs when the recording ends, moves to another action or the section goes away. The
      // bindings are read only now, after the write, so a newly recorded global shortcut is the
      // one registered.
      listeners.abort()
      void tesselyn().setFocusNeedsInputShortcut(globalAccelerator(readKeybindings().focusNeedsInput))
    }
  }, [recording])

  return [recording, setRecording] as const
}

export function ShortcutsSection() {
  const keybindings = usePref('keybindings', readKeybindings)
  const [recording, setRecording] = useRecording()
  return (
    <SettingsSection title="Keyboard shortcuts">
      {KEYBINDING_META.map(({ id, label }) => (
        <SettingsRow key={id} label={label}>
          <Button
            kind="ghost"
            className={styles.binding}
            data-recording={id === recording}
            aria-label={
              id === recording
                ? `Recording shortcut for ${label}. Press keys, or Escape to cancel.`
                : `${label}: ${bindingParts(keybindings[id]).join(' ')}. Click to rebind.`
            }
            onClick={() => setRecording(id === recording ? undefined : id)}
          >
            {id === recording ? 'Press keys…' : <KbdHints binding={keybindings[id]} />}
          </Button>
        </SettingsRow>
      ))}
      <SettingsBlock>
        <Button className={styles.end} onClick={resetKeybindings}>
          Reset shortcuts
        </Button>
      </SettingsBlock>
    </SettingsSection>
  )
}
