import type { PermissionKind } from '../../shared/reviews.ts'
import { IconShieldCheck } from '../base/icons.tsx'
import {
  PERMISSION_KINDS,
  type PermissionPolicy,
  PYTHON_NOTE,
  permissionLabel,
  permissionPolicyLabel,
  permissionPolicyOfState,
  permissionPolicyState,
  type RunModeState,
} from '../base/run-mode.ts'
import { Note } from './note.tsx'
import { SettingsBlock, SettingsRow, SwitchRow } from './rows.tsx'
import { SelectMenu, type SelectMenuOption } from './select-menu.tsx'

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
  const policyMenu = {
    value: policy,
    options: POLICY_OPTIONS,
    onChange: (chosen: PermissionPolicy) => onChange(permissionPolicyState(chosen, value)),
    disabled,
    ariaLabel: 'Permissions',
    wide: true,
  }
  if (variant === 'review') {
    return <SelectMenu {...policyMenu} kind="runmode-review" triggerIcon={<IconShieldCheck size={12} />} />
  }

  const allow = (kind: PermissionKind, allowed: boolean) => {
    const others = value.kinds.filter((other) => other !== kind)
    onChange({ kinds: allowed ? [...others, kind] : others, allowAll: false })
  }
  return (
    <div>
      <SettingsRow label="Approvals" locked={disabled}>
        <SelectMenu {...policyMenu} kind="settings" side="bottom" align="end" />
      </SettingsRow>
      {policy === 'allowlist' &&
        PERMISSION_KINDS.map((kind) => (
          <SwitchRow
            key={kind}
            label={permissionLabel(kind)}
            checked={value.kinds.includes(kind)}
            onChange={(allowed) => allow(kind, allowed)}
            locked={disabled}
          />
        ))}
      <SettingsBlock>
        <Note>
          {policy === 'allowlist' && 'What is switched on runs without asking. '}
          {PYTHON_NOTE}
        </Note>
      </SettingsBlock>
    </div>
  )
}
