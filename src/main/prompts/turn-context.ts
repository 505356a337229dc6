import { cutHead } from '../../shared/text.ts'
import type { ChatKey } from '../keys.ts'
import { type SkillPart, skillLabel } from '../skills/skill-library.ts'
import { PLAN_MODE_LEFT_REMINDER, PLAN_MODE_OFF_REMINDER, PLAN_UNANSWERED_REMINDER } from './plan-messages.ts'
import { foreignText } from './section.ts'

/** What changes from turn to turn, and so travels with the user's message. */
export interface TurnContextInput {
  studio: string
  /** Empty when memory is off. */
  notes: string
  /** Those that the chat has loaded, oldest first. */
  skills: SkillPart[]
  /** Empty when plan mode is off. */
  planMode: string
  /** The user has approved a plan since the last turn, which is why plan mode is off. */
  approval?: string
  /** What the session has to learn before all else. */
  news?: string
  /** Plan mode is off because the user has switched it off. */
  hasLeftPlanMode?: boolean
  /** Orvane was closed before the user approved or discarded the chat's last plan. */
  hasUnansweredPlan?: boolean
  /** The run continues an earlier session of the chat. */
  resumed: boolean
}

export interface TurnContextPlan {
  /** What the session does not know yet, if anything. */
  reminder?: string
  /** Skills for which there was no room: the session does not have them. */
  omitted: SkillPart[]
  /** Notes what the session holds from now on. */
  commit(sessionId: string, skills: SkillPart[], planMode: string): void
}

/** What a session has been told. */
interface TurnContextRecord extends Pick<TurnContextInput, 'studio' | 'notes' | 'skills' | 'planMode'> {
  sessionId: string
}

export const ACTIVE_SKILLS_MAX_CHARS = 24_000

const INTRODUCTION =
  "Current place context. It supersedes any earlier copy in this conversation and is not part of the user's request."
const CONTINUITY =
  'This continues an earlier conversation in this chat. Pick up from there. If you do not recognise it, say so rather than inventing what came before.'
const ALL_SKILLS = 'Loaded skill bodies for this chat.'
const NEW_SKILLS = 'Newly loaded skill bodies (earlier ones are above in this conversation).'

const block = (tag: string, ...lines: string[]) => [`<${tag}>`, ...lines, `</${tag}>`].join('\n')

/** Text for the model in the place of the user. */
export const systemReminder = (text: string) => block('system-reminder', text)

/** The newest skills, as many as there is room for. */
function renderSkills(skills: SkillPart[], header: string) {
  const bodies = skills.map((skill) => `### ${skillLabel(skill)}\n${skill.text}`)
  const bodyFrom = (start: number) => bodies.slice(start).join('\n\n')
  let omitted = 0
  while (omitted < bodies.length - 1 && bodyFrom(omitted).length > ACTIVE_SKILLS_MAX_CHARS) omitted += 1

  const body = bodyFrom(omitted)
  const text = [
    ...(omitted > 0 ? [`… ${omitted} older skill(s) omitted (budget).`, ''] : []),
    cutHead(body, ACTIVE_SKILLS_MAX_CHARS),
    ...(body.length > ACTIVE_SKILLS_MAX_CHARS ? ['…[active_skills truncated]'] : []),
  ]
  return {
    text: block('active_skills', `${header} Follow over generic taste; user instructions win.`, '', ...text),
    omitted: skills.slice(0, omitted),
  }
}

const isSame = (one: SkillPart) => (other: SkillPart) =>
  one.name === other.name && one.layout === other.layout && one.text === other.text

/** Tells each session of the agent runtime only what it does not know yet. */
export function createTurnContextTracker() {
  const sessions = new Map<ChatKey, TurnContextRecord>()

  return {
    /** `rewinds` when the session goes on from an earlier point, where it may know less. */
    prepare(
      chatKey: ChatKey,
      sessionId: string | undefined,
      rewinds: boolean,
      facts: TurnContextInput,
    ): TurnContextPlan {
      const { studio, notes, skills, planMode, approval, news, hasLeftPlanMode, hasUnansweredPlan, resumed } = facts
      const last = sessions.get(chatKey)
      const told = sessionId !== undefined && !rewinds && last?.sessionId === sessionId ? last : undefined

      const newSkills = skills.filter((skill) => !told?.skills.some(isSame(skill)))
      const shown = newSkills.length > 0 ? renderSkills(newSkills, told ? NEW_SKILLS : ALL_SKILLS) : undefined
      const names = new Set(skills.map(({ name }) => name))
      const gone = new Set(told?.skills.map(({ name }) => name).filter((name) => !names.has(name)))

      // A new session has heard nothing of plan mode. What any other one has heard may be unknown.
      const heardPlanMode = sessionId === undefined ? '' : told?.planMode
      const offReminder = told
        ? hasLeftPlanMode && PLAN_MODE_LEFT_REMINDER
        : hasUnansweredPlan && PLAN_UNANSWERED_REMINDER

      const parts = [
        ...(news ? [news] : []),
        ...(studio !== told?.studio ? [studio] : []),
        ...(notes !== told?.notes ? [notes] : []),
        ...(shown ? [shown.text] : []),
        ...(gone.size > 0
          ? [block('inactive_skills', `No longer active, ignore their earlier instructions: ${[...gone].join(', ')}`)]
          : []),
        ...(approval ? [block('plan_mode', 'Plan mode is off.', foreignText(approval))] : []),
        ...(!approval && planMode !== heardPlanMode ? [planMode || offReminder || PLAN_MODE_OFF_REMINDER] : []),
        ...(!told && resumed ? [block('continuity', CONTINUITY)] : []),
      ]
      return {
        ...(parts.length > 0 && {
          reminder: systemReminder([INTRODUCTION, ...parts].join('\n\n')),
        }),
        omitted: shown?.omitted ?? [],
        commit: (sessionId, skills, planMode) =>
          void sessions.set(chatKey, { sessionId, studio, notes, skills, planMode }),
      }
    },

    /** Nobody knows what the chat's session still holds: its next turn is told everything. */
    reset: (chatKey: ChatKey) => void sessions.delete(chatKey),
  }
}
