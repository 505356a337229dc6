import type { ProjectManifest } from '../studio/project-manifest.ts'
import { foreignText } from './section.ts'

const PROJECT_CONTEXT_MAX_CHARS = 8000
/** For the heading and the closing lines of the scripts. */
const RESERVED_CHARS = 200

/** A name with line breaks or closing tags could pass for words of Orvane's own, or even of the user's. */
const onOneLine = (line: string) => line.replace(/[\r\n\u2028\u2029]+/g, ' ').replaceAll('</', '< /')

/** The place in a few lines, with as many of its scripts as fit. */
export function renderProjectContext(manifest: ProjectManifest): string {
  const {
    place,
    isPublished,
    studioMode,
    availableDataModels,
    datamodelType,
    containers,
    scripts,
    truncated,
    warnings,
  } = manifest
  // Named as the one to edit, the running game's copy would get changes that end with Play.
  const editable = datamodelType === 'Edit' ? 'Edit' : `locked while the game runs (read from ${datamodelType})`
  const header = [
    `place: ${place ?? 'unknown'}${isPublished === false ? ' (never published)' : ''}`,
    `studio_mode: ${studioMode}   available_datamodels: ${availableDataModels.join(', ') || 'unknown'}   edit_datamodel: ${editable}`,
    ...(containers.length > 0 ? ['', 'services:'] : []),
    ...containers.map(({ path, children }) => `  ${path} — ${children}`),
    ...(warnings.length > 0 ? ['', 'warnings:'] : []),
    ...warnings.map((warning) => `  ${warning}`),
  ]
    .map(onOneLine)
    .join('\n')

  const lines = scripts.map(({ path, className }) => onOneLine(`  ${path}${className && ` (${className})`}`))
  const budget = PROJECT_CONTEXT_MAX_CHARS - RESERVED_CHARS - header.length
  let kept = lines.length
  let body = lines.join('\n')
  while (kept > 0 && body.length > budget) {
    kept = Math.max(0, Math.min(kept - 1, Math.floor((kept * budget) / body.length) - 1))
    body = lines.slice(0, kept).join('\n')
  }

  const dropped = lines.length - kept
  return [
    `${header}\n\nscripts (${lines.length}):`,
    body,
    ...(dropped > 0 ? [`  … ${dropped} more not listed — call project_manifest for the full inventory.`] : []),
    ...(truncated ? ['(inventory was truncated by Studio at its own limit)'] : []),
  ].join('\n')
}

/** The place as the main agent is told of it with the user's message. */
export const renderStudioContextBlock = (manifest?: ProjectManifest): string =>
  manifest
    ? `<studio_context>
Auto-generated place snapshot, never quote it back. Does not update mid-turn. Do NOT open with project_manifest unless structure changed.

${foreignText(renderProjectContext(manifest))}
</studio_context>`
    : `<studio_context>
Place structure unavailable this turn. Call project_manifest first.
</studio_context>`
