import type { Unsubscribe } from '../../platform/shell.ts'
import { overlayRemoteCatalog, setDisabledModels } from '../../shared/models.ts'
import type { RemotePrompt } from '../prompts/remote-sections.ts'
import type { ConfigStore } from '../stack/config/config-store.ts'
import { readOpsNotice } from '../stack/config/ops-notice.ts'

/** Keeps the catalogue of models as the remote configuration has it. */
export function bindAgentConfig(config: ConfigStore): Unsubscribe {
  const apply = () => {
    const catalog = config.getModelCatalog()
    overlayRemoteCatalog(catalog.length > 0 ? catalog : null)
    setDisabledModels(readOpsNotice(config.getFlags()).disabledModels)
  }
  apply()
  return config.onChanged(apply)
}

/** What the remote configuration adds to the agent's instructions, if anything. */
export function remotePromptOf(config: ConfigStore | undefined): RemotePrompt | undefined {
  const sections = config?.getPrompts() ?? {}
  const appendix = config?.getPromptAppendix() ?? undefined
  if (!config || (!appendix && Object.keys(sections).length === 0)) return undefined
  return { promptVersion: config.versions().promptVersion, sections, ...(appendix && { appendix }) }
}
