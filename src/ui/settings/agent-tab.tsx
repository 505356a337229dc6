import { BUILTIN_PICKER_MODELS, FREE_PICKER_MODEL_ID } from '../../shared/models.ts'
import { agentFn, tesselyn } from '../base/bridges.ts'
import { applyDefaultRunMode } from '../base/default-run-mode.ts'
import {
  type DefaultModelPolicy,
  readDefaultModelPolicy,
  readDisabledModelIds,
  setModelEnabled,
  writeDefaultModelPolicy,
} from '../base/model-prefs.ts'
import { readAutoKeep, usePref, writeAutoKeep } from '../base/prefs.ts'
import { readDefaultRunModeState } from '../base/run-mode.ts'
import { PermissionsControl } from '../controls/permissions-control.tsx'
import { DisclosureRow, SettingsRow, SettingsSection, SwitchRow } from '../controls/rows.tsx'
import { SelectMenu, type SelectMenuOption } from '../controls/select-menu.tsx'
import { BlenderSection } from './blender-section.tsx'
import { ExternalMcpSection } from './external-mcp-section.tsx'
import { useStoredSwitch } from './use-stored-switch.ts'

const MODEL_POLICIES: readonly SelectMenuOption<DefaultModelPolicy>[] = [
  { value: 'last-used', label: 'Last used', detail: 'Open on the model you picked last' },
  { value: 'app-default', label: 'App default', detail: 'Always start on the catalog default' },
]

const readMemoryEnabled = () => agentFn(tesselyn(), 'getMemoryEnabled')?.()
const writeMemoryEnabled = (enabled: boolean) => agentFn(tesselyn(), 'setMemoryEnabled')?.(enabled)

export function AgentTab({ unpackaged }: { unpackaged: boolean }) {
  const [usesMemory = true, setUsesMemory] = useStoredSwitch(readMemoryEnabled, writeMemoryEnabled)
  return (
    <>
      <ExternalMcpSection />
      <SettingsSection title="Permissions">
        <PermissionsControl value={usePref('defaultRunMode', readDefaultRunModeState)} onChange={applyDefaultRunMode} />
      </SettingsSection>
      <SettingsSection title="Behavior">
        <SwitchRow label="Auto keep all" checked={usePref('autoKeepEdits', readAutoKeep)} onChange={writeAutoKeep} />
        <SwitchRow label="Use memory" checked={usesMemory} onChange={setUsesMemory} />
      </SettingsSection>
      <BlenderSection />
      <ModelsSection unpackaged={unpackaged} />
    </>
  )
}

function ModelsSection({ unpackaged }: { unpackaged: boolean }) {
  const disabledIds = usePref('disabledModels', readDisabledModelIds)
  const models = BUILTIN_PICKER_MODELS.filter(({ id }) => unpackaged || id !== FREE_PICKER_MODEL_ID)
  const enabledCount = models.filter(({ id }) => !disabledIds.has(id)).length
  return (
    <SettingsSection title="Models">
      <SettingsRow label="Default model">
        <SelectMenu
          kind="settings"
          side="bottom"
          align="end"
          wide
          ariaLabel="Default model"
          value={usePref('defaultModelPolicy', readDefaultModelPolicy)}
          options={MODEL_POLICIES}
          onChange={writeDefaultModelPolicy}
        />
      </SettingsRow>
      <DisclosureRow label="Models in the picker" summary={`${enabledCount} of ${models.length}`}>
        {models.map(({ id, label }) => (
          <SwitchRow
            key={id}
            label={label}
            checked={!disabledIds.has(id)}
            locked={enabledCount <= 1 && !disabledIds.has(id)}
            onChange={(enabled) => setModelEnabled(id, enabled)}
          />
        ))}
      </DisclosureRow>
    </SettingsSection>
  )
}
