import { useContext } from 'react'
import { IconPlan } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import { PlanSwitchExitContext } from '../panel-context.ts'
import styles from './plan-mode-marker.module.css'

/** Where plan mode was turned on. */
export const PlanModeMarker = ({ id }: { id: string }) => (
  <div className={styles.marker}>
    <IconPlan size={14} />
    Plan mode on
    <PlanSwitchStepExit switchId={id} />
  </div>
)

/** Plan mode is left where it was turned on last; older places only tell of it. */
export function PlanSwitchStepExit({ switchId }: { switchId: string }) {
  const { latestSwitchId, planModeOn, onExit } = useContext(PlanSwitchExitContext)
  if (!planModeOn || switchId !== latestSwitchId) return null
  return (
    <Button kind="ghost" size="small" onClick={onExit}>
      Exit plan mode
    </Button>
  )
}
