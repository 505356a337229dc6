/*
 * Lets the user choose between running everything and an allowlist of single permissions, either
 * as settings rows or as one compact menu for a review. It keeps no state: the policy is worked
 * out from `value`, and each change leaves through `onChange` as a complete new state that the
 * caller has to pass back in.
 */
import type { PermissionKind } from '../../../shared/reviews.ts'
import { IconShieldCheck } from '../icons.tsx'
import {
  PERMISSION_KINDS,
  type PermissionPolicy,
  permissionLabel,
  permissionPolicyLabel,
  permissionPolicyOfState,
  permissionPolicyState,
  type RunModeState,
} from '../run-mode.ts'
import styles from './permissions-control.module.css'
import { SelectMenu, type SelectMenuOption } from './select-menu.tsx'
import { Switch } from './switch.tsx'

const POLICY_OPTIONS: readonly SelectMenuOption<PermissionPolicy>[] = [
  { value: 'run-everything', label: permissionPolicyLabel('run-everything'), detail: 'Skip prompts from now on' },
  { value: 'allowlist', label: permissionPolicyLabel('allowlist'), detail: 'Ask before each change' },
]

interface PermissionsControlProps {
  value: RunModeState
  onChange: (state: RunModeState) => void
  disabled?: boolean
  variant?: 'settings' | 'review'
}

export function PermissionsControl({
  value,
  onChange,
  disabled = false,
  variant = 'settings',
}: PermissionsControlProps) {
  const policy = permissionPolicyOfState(value)
  // Shared by both variants, so that they offer the same options and convert a choice in the same
  // way.
  const policyMenu = {
    value: policy,
    options: POLICY_OPTIONS,
    onChange: (chosen: PermissionPolicy) => onChange(permissionPolicyState(chosen, value)),
    disabled,
    ariaLabel: 'Permissions',
    wide: true,
  }
  // A review gets only the menu, without the switches for single permissions.
  if (variant === 'review') {
    return <SelectMenu {...policyMenu} kind="runmode-review" triggerIcon={<IconShieldCheck size={12} />} />
  }

  const allow = (kind: PermissionKind, allowed: boolean) => {
    // The kind is taken out first and then added back if allowed, so it is never listed twice:
    // from ['edit'], allowing `edit` again gives ['edit'] and refusing it gives [].
    const others = value.kinds.filter((other) => other !== kind)
    onChange({ kinds: allowed ? [...others, kind] : others, allowAll: false })
  }
  return (
    <div className={styles.rows} data-locked={disabled}>
      <div className={styles.row}>
        Approvals
        <SelectMenu {...policyMenu} kind="settings" side="bottom" align="end" />
      </div>
      {policy === 'allowlist' &&
        PERMISSION_KINDS.map((kind) => (
          <label key={kind} className={styles.row}>
            {permissionLabel(kind)}
            <Switch
              checked={value.kinds.includes(kind)}
              onChange={(allowed) => allow(kind, allowed)}
              disabled={disabled}
            />
          </label>
        ))}
    </div>
  )
}
