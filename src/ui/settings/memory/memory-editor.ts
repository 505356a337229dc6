/*
 * Holds the state behind the memory dialog and carries notes to and from the agent. `load` fetches
 * the listing and settles the selection, `select` copies a note into the fields, and `edit`
 * changes them. `save` and `remove` both go through `write`, which loads the listing again after a
 * success, so unsaved changes are measured against what the agent now lists. The user can type or
 * select during a call, so `load` compares the store with a snapshot taken before it.
 */
import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { MemoryEntry, MemoryListing, MemoryScope } from '../../../shared/memory.ts'
import { errorMessage, type Outcome, refuse } from '../../../shared/outcome.ts'
import { agentFn } from '../../base/bridges.ts'
import { change, createStore } from '../../base/store.ts'

export const NAME_LIMIT = 48

/** The name under which a note with this title is stored; empty when the title has no letter or digit. */
export const slugify = (title: string): string =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, NAME_LIMIT)
    .replace(/-$/, '')

/**
 * Makes a stored name readable, without restoring the typed title: 'Boss Fight: Phase 2' is stored
 * as 'boss-fight-phase-2' and shown as 'Boss fight phase 2'.
 */
export const titleOf = (name: string): string => name.charAt(0).toUpperCase() + name.slice(1).replaceAll('-', ' ')

/** Without a name it is a new note. */
export interface NoteSelection {
  scope: MemoryScope
  name?: string
}

export interface MemoryEditorState {
  /** Undefined until the first one has arrived. */
  listing?: MemoryListing
  selection?: NoteSelection
  title: string
  description: string
  body: string
  isSaving: boolean
  error?: string
}

const findNote = (listing?: MemoryListing, selection?: NoteSelection): MemoryEntry | undefined =>
  selection && listing?.[selection.scope].find(({ name }) => name === selection.name)

export const selectedNote = ({ listing, selection }: MemoryEditorState) => findNote(listing, selection)

/**
 * A stored note is compared with its entry in the listing; a new one is dirty once its title or
 * body holds more than blanks.
 */
export function isDirty(state: MemoryEditorState): boolean {
  const { title, description, body } = state
  const note = selectedNote(state)
  return note ? body !== note.body || description !== note.description : `${title}${body}`.trim() !== ''
}

/**
 * Relies on each list being newest first. A project's note wins over a global one whatever their
 * dates.
 */
function newestNote({ place: [place], global: [global] }: MemoryListing): NoteSelection | undefined {
  if (place) return { scope: 'place', name: place.name }
  return global && { scope: 'global', name: global.name }
}

const EMPTY_LISTING: MemoryListing = { place: [], global: [] }

/** The notes of one project and those for all projects, and the one that is being edited. */
export function createMemoryEditor(bridge: Tesselyn, projectId: string) {
  const state = createStore<MemoryEditorState>({ title: '', description: '', body: '', isSaving: false })

  function select(selection?: NoteSelection) {
    const { description = '', body = '' } = findNote(state.get().listing, selection) ?? {}
    change(state, { selection, title: '', description, body, error: undefined })
  }

  /** What the user selected or typed since `before`, as right after Ctrl+S, stays. */
  async function load(keep?: NoteSelection, before = state.get()) {
    const listMemory = agentFn(bridge, 'listMemory')
    // The empty listing ends the loading state, so that the error isn't shown beside an endless
    // skeleton.
    if (!listMemory) return change(state, { listing: EMPTY_LISTING, error: 'Restart Orvane to finish updating.' })
    try {
      const listing = await listMemory(projectId)
      change(state, { listing })
      const now = state.get()
      // Compared by identity, so a selection made during the call counts as the user's choice, and
      // its fields stay.
      if (now.selection !== before.selection) return
      const isEdited = now.body !== before.body || now.description !== before.description
      // Keeps text typed during the save and only moves the selection to the stored note. With
      // 'Gold' saved and 'Gold and silver' typed since, the note is dirty again.
      if (isEdited && findNote(listing, keep)) return change(state, { selection: keep, title: '' })
      const selection = keep ?? newestNote(listing)
      // If the note is not in the new listing, this selects nothing and empties the fields.
      select(findNote(listing, selection) && selection)
    } catch (cause) {
      change(state, { listing: state.get().listing ?? EMPTY_LISTING, error: errorMessage(cause) })
    }
  }

  /** A refusal leaves the fields as they are, so that the user can correct them. */
  async function write(request: () => Promise<Outcome>, fallbackError: string, keep?: NoteSelection) {
    const before = state.get()
    change(state, { isSaving: true, error: undefined })
    // A thrown error becomes a refusal, so both kinds of failure end in the same `error` field.
    const answer = await request().catch((cause) => refuse(errorMessage(cause)))
    if (answer.ok) await load(keep, before)
    // `isSaving` ends only after the reload, so no second save starts from the old listing.
    // `error` is set only on a refusal; setting it in each case would wipe an error from `load`.
    change(state, { isSaving: false, ...(!answer.ok && { error: answer.error || fallbackError }) })
  }

  return {
    state,
    load,
    select,
    edit: (fields: Partial<Pick<MemoryEditorState, 'title' | 'description' | 'body'>>) => change(state, fields),

    async save() {
      const { listing, selection, title, description, body, isSaving } = state.get()
      if (!selection || isSaving || !isDirty(state.get())) return
      const saved = { scope: selection.scope, name: selection.name ?? slugify(title) }
      const existing = findNote(listing, saved)
      if (!saved.name) return change(state, { error: 'Give this note a title first.' })
      // Without this check a new note titled 'Handoff!' would be written under the name of the
      // existing 'handoff'.
      if (existing && !selection.name) {
        return change(state, { error: 'A note with this title already exists. Open it to change it.' })
      }
      const input = { name: saved.name, type: existing?.type ?? 'project', description, body, mode: 'replace' } as const
      await write(() => bridge.writeMemory(projectId, saved.scope, input), 'Could not save', saved)
    },

    async remove() {
      // A new note has no name yet, so there is nothing to delete.
      const { scope, name } = state.get().selection ?? {}
      if (scope && name) await write(() => bridge.deleteMemory(projectId, scope, name), 'Could not delete')
    },
  }
}

export type MemoryEditor = ReturnType<typeof createMemoryEditor>
