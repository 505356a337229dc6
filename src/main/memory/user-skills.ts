import { UNCONNECTED_ID } from '../../shared/chats.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { STUDIO_KEY_PREFIX } from '../../shared/place-keys.ts'
import type { SkillsCatalog, UserSkill } from '../../shared/skills.ts'
import type { ThemeSkill } from '../skills/skill-catalogue.ts'
import type { ProjectNotesStore } from './project-notes.ts'

/** The looks that a place's interface can have; without one the agent builds plain Roblox UI. */
const USER_SKILLS: (UserSkill & { skillName: ThemeSkill })[] = [
  { id: 'ui-rounded', skillName: 'ui-theme-rounded', title: 'Rounded', subtitle: 'Soft panels and pill buttons' },
  { id: 'ui-studded', skillName: 'ui-theme-studs', title: 'Studded', subtitle: 'Classic brick and stud look' },
]

export const SKILLS_CATALOG: SkillsCatalog = {
  skills: USER_SKILLS,
  capabilities: [
    { title: 'Edit scripts', blurb: 'Read and change Luau in your open place, with review when you want it.' },
    {
      title: 'Build UI',
      blurb: 'Programmatic screens and HUDs. Default is clean unthemed Roblox UI — Rounded or Studded is optional.',
    },
    { title: 'Playtest', blurb: 'Enter Play, drive input, read the console, and check results.' },
    { title: 'Instances & world', blurb: 'Create, move, and update parts, folders, remotes, and more.' },
    { title: 'Assets', blurb: 'Search the Creator Store, insert models, and resolve image IDs.' },
    { title: 'Held tools', blurb: 'Inspect and calibrate how weapons and tools sit in the hand.' },
    { title: 'Animations', blurb: 'Play character and rig motion with Roblox Animator and real Animation assets.' },
  ],
}

type Key = string | null | undefined

/**
 * The keys under which the look of a place may be kept; a new one is stored under the first. The key of a place changes
 * when the place is first saved as a file and when it is published. Until then the project of its chats keeps the look.
 */
function themeKeys(placeKey: string, projectId: Key): string[] {
  if (!projectId || projectId === UNCONNECTED_ID) return [placeKey]
  return placeKey.startsWith(STUDIO_KEY_PREFIX) ? [projectId, placeKey] : [placeKey, projectId]
}

/** The look that the user chose for each place. */
export function createPlaceThemes(notes: Pick<ProjectNotesStore, 'getUiTheme' | 'setUiTheme' | 'clearUiTheme'>) {
  async function themeOf(placeKey: Key, projectId?: Key): Promise<ThemeSkill | undefined> {
    if (!placeKey) return undefined
    const themes = await Promise.all(themeKeys(placeKey, projectId).map(notes.getUiTheme))
    return themes.find(Boolean)
  }

  return {
    themeOf,

    async getPlaceCapabilities(placeKey: Key, projectId?: Key): Promise<string[]> {
      const theme = await themeOf(placeKey, projectId)
      return USER_SKILLS.filter((skill) => skill.skillName === theme).map((skill) => skill.id)
    },

    /** Without a skill id, the place goes back to plain Roblox UI. */
    async setPlaceCapability(placeKey: Key, skillId: string | null, projectId?: Key): Promise<Outcome> {
      if (!placeKey) return refuse('Connect a place in Studio first.')
      const keys = themeKeys(placeKey, projectId)
      if (skillId === null) {
        await Promise.all(keys.map(notes.clearUiTheme))
        return { ok: true }
      }
      const skill = USER_SKILLS.find(({ id }) => id === skillId)
      if (!skill) return refuse(`Unknown capability "${skillId}".`)
      await notes.setUiTheme(keys[0] ?? placeKey, skill.skillName)
      return { ok: true }
    },
  }
}

export type PlaceThemes = ReturnType<typeof createPlaceThemes>
