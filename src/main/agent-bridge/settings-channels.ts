import type { WebPage } from '../../platform/shell.ts'
import { errorMessage, refuse } from '../../shared/outcome.ts'
import { trimmedText } from '../../shared/outside-data.ts'
import { resolveProviderEnv } from '../agent/runtime/provider-env.ts'
import type { Handlers } from '../channels.ts'
import type { ProviderKey } from '../stack/account/provider-key.ts'

export interface SettingsChannelsOptions {
  /** The user's settings file. */
  settings: ReadonlyMap<string, string>
  providerKey: ProviderKey
  /** Makes the next run use the key, and sends the page a fresh snapshot. */
  applyKey(key: string, page: WebPage): Promise<void>
}

/** The user's own key for the model provider. */
export const settingsChannels = ({
  settings,
  providerKey,
  applyKey,
}: SettingsChannelsOptions): Handlers<'settings'> => ({
  'settings:getApiKeyStatus': async () => ({
    hasStoredKey: (await providerKey.readStoredApiKey()) !== '',
    envKeyActive: resolveProviderEnv(settings).authToken !== '',
    ...(providerKey.lastsUntilQuit() && { lastsUntilQuit: true }),
  }),
  async 'settings:setApiKey'({ key }, page) {
    const given = trimmedText(key)
    if (!given) return refuse('Enter a key first.')
    try {
      await providerKey.writeStoredApiKey(given)
    } catch (error) {
      return refuse(`Could not save the key: ${errorMessage(error)}`)
    }
    await applyKey(given, page)
    return { ok: true }
  },
})
