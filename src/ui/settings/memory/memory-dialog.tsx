/*
 * Shows the remembered notes in a dialog, listed by scope, beside the fields of the selected one.
 * The notes and the typed text live in the store of one editor from `createMemoryEditor`; the
 * components read that store and call the editor's methods. `Notes` creates the editor and loads
 * the listing, `ScopeGroup` selects a note or starts a new one, and `NoteFields` passes typed text
 * to `edit`. Refusals from saving or deleting come back through the store as `error`.
 */
import { type KeyboardEvent, useEffect, useState } from 'react'
import type { MemoryScope } from '../../../shared/memory.ts'
import { tesselyn } from '../../base/bridges.ts'
import { IconFile, IconPlus, IconTrash } from '../../base/icons.tsx'
import { shortcutKey } from '../../base/keybindings.ts'
import { useStore } from '../../base/store.ts'
import { Button, IconButton } from '../../controls/button.tsx'
import { Dialog } from '../../controls/dialog.tsx'
import { EmptyState } from '../../controls/empty-state.tsx'
import { TextArea, TextField } from '../../controls/field.tsx'
import { Note } from '../../controls/note.tsx'
import { Skeleton } from '../../controls/skeleton.tsx'
import styles from './memory-dialog.module.css'
import {
  createMemoryEditor,
  isDirty,
  type MemoryEditor,
  type MemoryEditorState,
  NAME_LIMIT,
  selectedNote,
  titleOf,
} from './memory-editor.ts'

/**
 * This limit and the next reach the user as the fields' `maxLength`, which stops further typing.
 * The title's limit comes from the editor instead, because stored names are cut to the same
 * length.
 */
const DESCRIPTION_LIMIT = 160
const BODY_LIMIT = 6000
const SCOPE_TITLES: Record<MemoryScope, string> = { place: 'This project', global: 'Everywhere' }

interface MemoryDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** A project's id or a place's key. Without one there are only the notes for all projects. */
  projectId: string | null
  projectName: string
}

/**
 * The key rebuilds `Notes` when the project changes. Its editor is created once, for one project's
 * id, so without the key the dialog would go on reading and writing the notes of the earlier
 * project.
 */
export const MemoryDialog = ({ open, onOpenChange, projectId, projectName }: MemoryDialogProps) => (
  <Dialog
    open={open}
    onOpenChange={onOpenChange}
    size="widest"
    title={<>Memory {projectId && <span className={styles.project}>{projectName}</span>}</>}
    description={`As you work, Orvane remembers what matters about ${projectId ? 'this' : 'every'} project.`}
  >
    <Notes key={projectId} projectId={projectId} />
  </Dialog>
)

function Notes({ projectId }: Pick<MemoryDialogProps, 'projectId'>) {
  // The initializer function runs for the first render only. Calling `createMemoryEditor` directly
  // would make a new store at each render and lose what was typed.
  const [editor] = useState(() => createMemoryEditor(tesselyn(), projectId ?? ''))
  // `void` drops the promise, since an effect may return nothing but a cleanup function. A failed
  // listing is caught in `load` and shown as `state.error`.
  useEffect(() => void editor.load(), [editor])
  const state = useStore(editor.state, (current) => current)
  // The project's notes are listed first, which fits the editor: it also prefers them when it
  // picks a note to open.
  const scopes: MemoryScope[] = projectId ? ['place', 'global'] : ['global']
  // A new note has no entry in the listing, so its type is undefined and there is no Delete
  // button.
  const type = selectedNote(state)?.type
  // The agent's handoff and its list of issues can be emptied, but not deleted.
  const canDelete = type !== undefined && type !== 'handoff' && type !== 'issues'

  return (
    <div className={styles.columns}>
      <nav className={styles.list} aria-label="Notes">
        {state.listing ? (
          scopes.map((scope) => <ScopeGroup key={scope} scope={scope} editor={editor} state={state} />)
        ) : (
          <Skeleton label="Loading memory" />
        )}
      </nav>
      <div className={styles.editor}>
        {state.selection && <NoteFields editor={editor} state={state} />}
        {!state.selection && state.listing && (
          <div className={styles.empty}>
            <EmptyState
              icon={<IconFile size={20} />}
              title="No notes yet."
              actionLabel="New note"
              onAction={() => editor.select({ scope: projectId ? 'place' : 'global' })}
            />
          </div>
        )}
        {state.error && <Note kind="error">{state.error}</Note>}
        <div className={styles.actions}>
          {canDelete && (
            <Button kind="ghost" icon={<IconTrash size={14} />} disabled={state.isSaving} onClick={editor.remove}>
              Delete
            </Button>
          )}
          <Note kind="status" className={styles.unsaved}>
            {isDirty(state) && 'Unsaved changes'}
          </Note>
          <Button kind="primary" busy={state.isSaving} disabled={!isDirty(state)} onClick={editor.save}>
            {state.isSaving ? 'Saving…' : 'Save'}
          </Button>
        </div>
      </div>
    </div>
  )
}

interface EditorViewProps {
  editor: MemoryEditor
  state: MemoryEditorState
}

function ScopeGroup({ scope, editor, state: { listing, selection } }: EditorViewProps & { scope: MemoryScope }) {
  const notes = listing?.[scope] ?? []
  // Called without a name, it tells whether a new note is being written in this scope, as such a
  // selection has no `name`. So `{ scope: 'global' }` marks the plus button of that group and none
  // of its notes.
  const isSelected = (name?: string) => selection?.scope === scope && selection.name === name
  return (
    <div>
      <div className={styles.groupHead}>
        <h3>{SCOPE_TITLES[scope]}</h3>
        <IconButton
          size="small"
          label={`New note in ${SCOPE_TITLES[scope]}`}
          aria-current={isSelected()}
          onClick={() => editor.select({ scope })}
        >
          <IconPlus size={14} />
        </IconButton>
      </div>
      {notes.length === 0 && <p className={styles.nothing}>Nothing yet</p>}
      {notes.map(({ name }) => (
        <button
          key={name}
          type="button"
          className={styles.note}
          aria-current={isSelected(name)}
          onClick={() => editor.select({ scope, name })}
        >
          {titleOf(name)}
        </button>
      ))}
    </div>
  )
}

/**
 * A stored note shows its title as fixed text, because its name is what it is saved under; only a
 * new note has a title field. That field is keyed by scope, so going from a new note in one scope
 * to a new note in the other mounts it again and `autoFocus` takes effect once more.
 */
function NoteFields({ editor, state: { selection, title, description, body } }: EditorViewProps) {
  const saveByKey = (event: KeyboardEvent) => {
    // Cmd and Ctrl both count, and an upper-case S does too. Other keys go on to the field
    // untouched.
    if (shortcutKey(event.nativeEvent).toLowerCase() !== 's' || !(event.metaKey || event.ctrlKey)) return
    // Keeps the browser's own save command from running as well.
    event.preventDefault()
    // Holding or repeating the shortcut starts no second save: `save` returns at once while one is
    // running or when nothing has changed.
    void editor.save()
  }
  return (
    <>
      {selection?.name ? (
        <h3 className={styles.title}>{titleOf(selection.name)}</h3>
      ) : (
        <TextField
          key={selection?.scope}
          autoFocus
          aria-label="Topic name"
          placeholder="Title"
          maxLength={NAME_LIMIT}
          spellCheck={false}
          value={title}
          onChange={(event) => editor.edit({ title: event.target.value })}
          onKeyDown={saveByKey}
        />
      )}
      <TextField
        aria-label="Description"
        placeholder="A short summary, so Orvane knows when to use this note"
        maxLength={DESCRIPTION_LIMIT}
        value={description}
        onChange={(event) => editor.edit({ description: event.target.value })}
        onKeyDown={saveByKey}
      />
      <TextArea
        className={styles.body}
        aria-label="Body"
        placeholder="Write it like you would tell a teammate"
        maxLength={BODY_LIMIT}
        spellCheck={false}
        value={body}
        onChange={(event) => editor.edit({ body: event.target.value })}
        onKeyDown={saveByKey}
      />
    </>
  )
}
