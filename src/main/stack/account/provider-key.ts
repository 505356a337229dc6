import { join } from 'node:path'
import type { Shell } from '../../../platform/shell.ts'
import { textOf } from '../../../shared/outside-data.ts'
import { readRecordSync, replaceFileSync } from '../../stores/small-files.ts'

/** The user's own key for a model provider. It never reaches the disk in the clear. */
export function createProviderKey({ app, secrets }: Pick<Shell, 'app' | 'secrets'>) {
  const path = join(app.folder('userData'), 'provider-config.json')
  /** Where the system offers no encryption, the key lasts as long as the application runs. */
  let keyInMemory = ''

  const readFile = () => readRecordSync(path)

  const decrypt = (sealed: string): string => {
    try {
      return secrets.isAvailable() ? secrets.decrypt(Buffer.from(sealed, 'base64')) : ''
    } catch {
      return ''
    }
  }

  return {
    /** Empty when there is none. The keyring is left alone unless there is a key that it has to decrypt. */
    async readStoredApiKey(): Promise<string> {
      if (keyInMemory) return keyInMemory
      const { apiKeyEncrypted, apiKey } = readFile()
      if (typeof apiKeyEncrypted !== 'string') return textOf(apiKey)
      await secrets.unlock()
      return decrypt(apiKeyEncrypted)
    },

    /** Rejects when the key cannot be encrypted or the file not be written. */
    async writeStoredApiKey(key: string): Promise<void> {
      await secrets.unlock()
      const { apiKeyEncrypted: _sealed, apiKey: _plain, ...settings } = readFile()
      if (secrets.isAvailable()) {
        const apiKeyEncrypted = secrets.encrypt(key).toString('base64')
        replaceFileSync(path, JSON.stringify({ ...settings, apiKeyEncrypted }))
        keyInMemory = ''
      } else {
        keyInMemory = key
        replaceFileSync(path, JSON.stringify(settings))
        console.warn('[providerConfigStore] no encryption here: the key will not be kept after the application quits.')
      }
    },

    lastsUntilQuit: () => keyInMemory !== '',

    /** Development only: every run goes over the user's own key. */
    prefersLocalApiKey: () => readFile().preferLocalApiKey === true,
  }
}

export type ProviderKey = ReturnType<typeof createProviderKey>
