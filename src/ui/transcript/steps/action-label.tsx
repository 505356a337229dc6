import { ScriptPath } from '../../controls/script-path.tsx'
import { inferScriptClass } from '../message/mentions.ts'
import { RobloxClassIcon } from '../message/roblox-class-icon.tsx'
import { str } from '../tool-call.ts'
import styles from './action-label.module.css'
import type { ActionOp } from './action-op.ts'
import { DiffStat } from './diff-stat.tsx'
import { errorCountText } from './play-session.ts'
import { CategoryIcon } from './row-icons.tsx'
import { Shimmer, Words } from './step-row.tsx'
import { FILE_ICON_TOOLS } from './tools.ts'
import { failedActionVerb, presentTense } from './verbs.ts'

const pathOf = ({ call, target }: ActionOp) => str(call, 'target_file') ?? str(call, 'path') ?? target

/** What the call was about: a path for the tools that read and write scripts. */
export const ActionTarget = ({ op }: { op: ActionOp }) =>
  op.target && FILE_ICON_TOOLS.has(op.tool) ? <ScriptPath path={pathOf(op)} /> : op.target

/** The sign before the words: a script's class where the call names a script. */
export function ActionGlyph({ op }: { op: ActionOp }) {
  const namesScript = (op.tool === 'edit_script' || op.tool === 'script_read') && op.target
  if (!namesScript) return <CategoryIcon category={op.category} />
  return <RobloxClassIcon scriptClass={inferScriptClass(pathOf(op), str(op.call, 'class_name'))} size={13} />
}

/** A settled call in words. */
export const ActionRowLabel = ({ op, failed }: { op: ActionOp; failed: boolean }) => (
  <>
    <Words lead={failed ? failedActionVerb(op.verb) : op.verb.done} detail={<ActionTarget op={op} />} />
    {!failed && op.result?.diffStat && <DiffStat {...op.result.diffStat} />}
    {!failed && op.playErrors !== undefined && (
      <span>
        ·{' '}
        <span className={styles.errors} data-any={op.playErrors > 0 || op.playFailure !== undefined}>
          {op.playFailure ?? errorCountText(op.playErrors)}
        </span>
      </span>
    )}
  </>
)

/** A call that still runs. */
export const RunningActionLabel = ({ op }: { op: ActionOp }) => (
  <Shimmer>
    <Words lead={presentTense(op.verb)} detail={<ActionTarget op={op} />} />
  </Shimmer>
)
