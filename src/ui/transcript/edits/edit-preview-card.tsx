import { ScriptPath } from '../../controls/script-path.tsx'
import { inferScriptClass } from '../message/mentions.ts'
import { RobloxClassIcon } from '../message/roblox-class-icon.tsx'
import { DiffStat } from '../steps/diff-stat.tsx'
import { TranscriptPeekStep, Words } from '../steps/step-row.tsx'
import { countDiffSigns, stripDiffFileHeaders } from './diff-text.ts'
import { TranscriptCodeEditor } from './transcript-code-editor.tsx'

interface EditPreviewCardProps {
  diff: string
  /** The script's path. */
  name: string
  /** The main process's own counts; without them the diff's lines are counted. */
  added?: number
  removed?: number
  scriptClass?: string
}

/** An applied edit: the script in one line, and what changed in it behind that. */
export function EditPreviewCard({ diff, name, added, removed, scriptClass }: EditPreviewCardProps) {
  const counted = countDiffSigns(diff)
  const counts = { added: added ?? counted.added, removed: removed ?? counted.removed }
  if (!diff.trim() && counts.added === 0 && counts.removed === 0) return null

  const code = stripDiffFileHeaders(diff)
  const short = name.split(/[./]/).filter(Boolean).at(-1) ?? name
  return (
    <TranscriptPeekStep
      glyph={<RobloxClassIcon scriptClass={inferScriptClass(name, scriptClass)} size={13} />}
      body={code && <TranscriptCodeEditor value={code} language="luau" highlightDiff />}
      headAriaLabel={(open) => `${open ? 'Collapse' : 'Expand'} ${short}`}
    >
      <Words lead="Edited" detail={<ScriptPath path={name} maxLen={72} />} />
      <DiffStat {...counts} />
    </TranscriptPeekStep>
  )
}
