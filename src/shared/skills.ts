/** A look that the user can choose for a place's interface. */
export interface UserSkill {
  id: string
  skillName: string
  title: string
  subtitle: string
}

export interface AgentCapability {
  title: string
  blurb: string
}

export interface SkillsCatalog {
  skills: UserSkill[]
  capabilities: AgentCapability[]
}
