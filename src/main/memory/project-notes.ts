import { join } from 'node:path'
import { entriesOf, textOf } from '../../shared/outside-data.ts'
import { currentSkillName, isThemeSkillName, type ThemeSkill } from '../skills/skill-catalogue.ts'
import { createJsonStore, type StoreFolder } from '../stores/json-store.ts'

export interface ProjectNotes {
  /** What older versions knew of a project, in one text; memory takes it over once. */
  notes: ReadonlyMap<string, string>
  uiThemes: ReadonlyMap<string, ThemeSkill>
}

/** A few things kept for each project key: the look that the user chose for its interface, and old notes. */
export function createProjectNotes({ dataFolder, onHeld }: StoreFolder) {
  const store = createJsonStore<ProjectNotes>({
    path: join(dataFolder, 'project-notes.json'),
    empty: { notes: new Map(), uiThemes: new Map() },
    read: ({ notes, uiThemes }) => ({
      notes: new Map(
        entriesOf(notes).flatMap(([key, text]) => (typeof text === 'string' && text ? [[key, text]] : [])),
      ),
      uiThemes: new Map(
        entriesOf(uiThemes).flatMap(([key, stored]) => {
          const theme = currentSkillName(textOf(stored))
          return isThemeSkillName(theme) ? [[key, theme]] : []
        }),
      ),
    }),
    write: ({ notes, uiThemes }) =>
      JSON.stringify({ version: 2, notes: Object.fromEntries(notes), uiThemes: Object.fromEntries(uiThemes) }, null, 2),
    joinMs: 0,
    onHeld,
    log: {
      unread: '[notesStore] failed to read store, starting empty:',
      unwritten: '[notesStore] failed to write store:',
    },
  })

  return {
    load: store.load,
    flush: store.flush,

    /** The old notes of a project, or an empty text. */
    async get(projectKey: string): Promise<string> {
      return (await store.load()).notes.get(projectKey) ?? ''
    },

    async getUiTheme(projectKey: string): Promise<ThemeSkill | undefined> {
      return (await store.load()).uiThemes.get(projectKey)
    },

    setUiTheme: (projectKey: string, theme: ThemeSkill) =>
      store.change((state, save) => {
        if (state.uiThemes.get(projectKey) === theme) return
        save({ ...state, uiThemes: new Map(state.uiThemes).set(projectKey, theme) })
      }),

    clearUiTheme: (projectKey: string) =>
      store.change((state, save) => {
        const uiThemes = new Map(state.uiThemes)
        if (uiThemes.delete(projectKey)) save({ ...state, uiThemes })
      }),

    /** Moves what is kept for some projects to another, in place of its own. Returns how many things moved. */
    rekeyProject: (fromKeys: string[], toKey: string) =>
      store.change((state, save) => {
        const target = toKey.trim()
        if (!target) return 0
        const sources = fromKeys.map((key) => key.trim()).filter((key) => key && key !== target)
        const notes = new Map(state.notes)
        const uiThemes = new Map(state.uiThemes)
        const moved = moveEntries(notes, sources, target) + moveEntries(uiThemes, sources, target)
        if (moved > 0) save({ notes, uiThemes })
        return moved
      }),
  }
}

export type ProjectNotesStore = ReturnType<typeof createProjectNotes>

function moveEntries<Value>(entries: Map<string, Value>, sources: string[], target: string): number {
  let moved = 0
  for (const source of sources) {
    const value = entries.get(source)
    if (value === undefined) continue
    entries.delete(source)
    entries.set(target, value)
    moved += 1
  }
  return moved
}
