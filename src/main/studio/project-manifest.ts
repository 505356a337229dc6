export interface ProjectManifest {
  /** The place's name; null when Studio does not answer. */
  place: string | null
  /** False for a place that exists only on this computer; left out where nobody asked. */
  isPublished?: boolean
  /** "unknown" when Studio does not answer. */
  studioMode: string
  availableDataModels: string[]
  /** The data model that was read. */
  datamodelType: string
  containers: { path: string; className: string; children: string }[]
  scripts: { path: string; className: string }[]
  /** Studio lists only so many scripts. */
  truncated: boolean
  notes: string[]
  warnings: string[]
}
