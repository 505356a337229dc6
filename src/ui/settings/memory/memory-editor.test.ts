/*
 * Runs the memory editor against a test bridge whose list, write and delete calls work on one
 * local array. The tests compare what the editor shows with what that array holds. They cover
 * stored names, refused notes, what is selected after saving or deleting, and input that arrives
 * during a save.
 */
import { expect, test } from 'vitest'
import type { MemoryEntry } from '../../../shared/memory.ts'
import { createTestBridge } from '../../testing/bridge-fixture.ts'
import { createMemoryEditor, isDirty, slugify } from './memory-editor.ts'

async function openEditor() {
  let notes: MemoryEntry[] = [{ name: 'handoff', type: 'handoff', description: 'Next', body: 'Doors', updatedAt: 1 }]
  const app = createTestBridge()
  app.answer({
    'agent:listMemory': () => ({ place: notes, global: [] }),
    'agent:writeMemory'({ input: { name, type = 'project', description, body } }) {
      // The only refusal on the agent's side. The other two refusals below come from the editor,
      // before it sends anything.
      if (!description) return { ok: false, error: 'description is required' }
      // The written note replaces its namesake and goes to the front, which keeps the listing
      // newest first.
      notes = [{ name, type, description, body, updatedAt: 2 }, ...notes.filter((note) => note.name !== name)]
      return { ok: true }
    },
    'agent:deleteMemory'({ name }) {
      notes = notes.filter((note) => note.name !== name)
      return { ok: true }
    },
  })
  const editor = createMemoryEditor(app.tesselyn, 'shop')
  await editor.load()
  return { editor, notes: () => notes }
}

// In the last row the title gives 49 characters; the cut to 48 leaves 47 letters and a hyphen, and
// that hyphen has to go too.
test.each([
  ['Boss Fight: Phase 2', 'boss-fight-phase-2'],
  ['¡Café menu!', 'caf-menu'],
  [`${'a'.repeat(47)} b`, 'a'.repeat(47)],
])('the title %s is stored as %s', (title, name) => expect(slugify(title)).toBe(name))

test.each([
  ['?!', 'Summary', 'Give this note a title first.'],
  ['Handoff!', 'Summary', 'A note with this title already exists. Open it to change it.'],
  ['Coins', '', 'description is required'],
])('a new note titled %s is refused and keeps its text', async (title, description, error) => {
  const { editor, notes } = await openEditor()
  editor.select({ scope: 'place' })
  editor.edit({ title, description, body: 'Gold' })
  await editor.save()
  expect(editor.state.get()).toMatchObject({ error, title, body: 'Gold', isSaving: false })
  // Only the first note is left in the array, so nothing was stored.
  expect(notes().map(({ body }) => body)).toEqual(['Doors'])
})

test('a saved note stays selected and keeps its type; after a deletion the newest is selected', async () => {
  const { editor, notes } = await openEditor()
  editor.edit({ body: 'Windows' })
  await editor.save()
  // The type was not part of the edit: `save` took it from the listing, where the default would
  // have been 'project'.
  expect(notes()).toMatchObject([{ type: 'handoff', body: 'Windows' }])

  editor.select({ scope: 'place' })
  editor.edit({ title: 'Coins', description: 'Prices', body: 'Gold' })
  await editor.save()
  expect([editor.state.get().selection?.name, isDirty(editor.state.get())]).toEqual(['coins', false])
  await editor.remove()
  expect(editor.state.get()).toMatchObject({ selection: { name: 'handoff' }, body: 'Windows' })
})

test('what is typed or selected while a note is being saved stays', async () => {
  const { editor, notes } = await openEditor()
  editor.select({ scope: 'place' })
  editor.edit({ title: 'Coins', description: 'Prices', body: 'Gold' })
  // Not awaited yet: `save` has already taken its snapshot and sent 'Gold' when the next line
  // changes the body.
  const saving = editor.save()
  editor.edit({ body: 'Gold and silver' })
  await saving
  expect(editor.state.get()).toMatchObject({ selection: { name: 'coins' }, body: 'Gold and silver' })

  const savingAgain = editor.save()
  // Leaves the note while its save is running. The new selection must win, yet 'Gold and silver'
  // must still be stored.
  editor.select({ scope: 'place', name: 'handoff' })
  await savingAgain
  expect(editor.state.get()).toMatchObject({ selection: { name: 'handoff' }, body: 'Doors' })
  expect(notes()[0]?.body).toBe('Gold and silver')
})
