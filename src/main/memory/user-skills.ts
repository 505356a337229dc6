import { type Outcome, refuse } from '../../shared/outcome.ts'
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

/** The look that the user chose for each project. */
export const createPlaceThemes = (notes: Pick<ProjectNotesStore, 'getUiTheme' | 'setUiTheme' | 'clearUiTheme'>) => ({
  async getPlaceCapabilities(projectKey: string | null | undefined): Promise<string[]> {
    const theme = projectKey ? await notes.getUiTheme(projectKey) : undefined
    return USER_SKILLS.filter((skill) => skill.skillName === theme).map((skill) => skill.id)
  },

  /** No skill id takes the look back. */
  async setPlaceCapability(projectKey: string | null | undefined, skillId: string | null): Promise<Outcome> {
    if (!projectKey) return refuse('Connect a place in Studio first.')
    if (skillId === null) {
      await notes.clearUiTheme(projectKey)
      return { ok: true }
    }
    const skill = USER_SKILLS.find(({ id }) => id === skillId)
    if (!skill) return refuse(`Unknown capability "${skillId}".`)
    await notes.setUiTheme(projectKey, skill.skillName)
    return { ok: true }
  },
})
