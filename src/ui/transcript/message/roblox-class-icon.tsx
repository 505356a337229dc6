import { IconLocalScript, IconModuleScript, IconScript } from '../../base/icons.tsx'
import type { ScriptClass } from './mentions.ts'

const ICONS = { Script: IconScript, LocalScript: IconLocalScript, ModuleScript: IconModuleScript }

export function RobloxClassIcon({ scriptClass, size }: { scriptClass: ScriptClass; size?: number }) {
  const Icon = ICONS[scriptClass]
  return <Icon size={size} />
}
