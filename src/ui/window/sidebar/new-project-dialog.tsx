/*
 * Asks for the name of a new project in a dialog whose text and open state are held by the parent.
 * The Create button and the Enter key both end in `create`, which closes the dialog before it
 * reports the name.
 */
import type { KeyboardEvent } from 'react'
import { isComposing } from '../../base/keybindings.ts'
import { useFocusAfterDialog } from '../../chat/composer/focus.ts'
import { Button } from '../../controls/button.tsx'
import { AlertDialog } from '../../controls/dialog.tsx'
import { TextField } from '../../controls/field.tsx'

interface NewProjectDialogProps {
  open: boolean
  name: string
  onNameChange: (name: string) => void
  onCreate: (name: string) => void
  onClose: () => void
}

export function NewProjectDialog({ open, name, onNameChange, onCreate, onClose }: NewProjectDialogProps) {
  const { goOn, finalFocus } = useFocusAfterDialog()
  // Enter gets here with a blank name too, although the button is disabled then: the dialog closes
  // and nothing is created. Otherwise the name is passed on trimmed, so " Shop " becomes "Shop".
  const create = () => {
    onClose()
    if (!name.trim()) return
    // A new project opens with a new chat, whose composer gets the focus.
    goOn()
    onCreate(name.trim())
  }
  const createOnEnter = (event: KeyboardEvent) => {
    // An Enter that belongs to an input method's composition must not create the project.
    if (event.key === 'Enter' && !isComposing(event.nativeEvent)) create()
  }
  return (
    <AlertDialog
      open={open}
      onOpenChange={onClose}
      finalFocus={finalFocus}
      title="New project"
      description="Group chats by place or project."
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" disabled={!name.trim()} onClick={create}>
            Create
          </Button>
        </>
      }
    >
      <TextField
        aria-label="Project name"
        placeholder="Project name"
        autoComplete="off"
        value={name}
        onChange={(event) => onNameChange(event.target.value)}
        onFocus={(event) => event.target.select()}
        onKeyDown={createOnEnter}
      />
    </AlertDialog>
  )
}
